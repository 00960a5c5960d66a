#pragma once

#include <cstdint>
#include <vector>

#include "spectrometer/SpectrometerSettings.h"
#include "spectrometer/SpectrumAnalyzer.h"
#include "spectrometer/SpectrumPalettes.h"

namespace zarvine {

// New columns of the picture, side by side: top row first, bytes red, green, blue and alpha.
struct SpectrumSlice {
  int width = 0, height = 0;
  std::vector<uint32_t> pixels;
};

// Draws what was analysed. Wide pictures get several columns an analysis, so that all move at one
// pace; those between two analyses are mixed.
class SpectrumPainter {
 public:
  struct Size {
    int width, height;
    bool operator==(const Size&) const = default;
  };
  static Size PictureSize(const SpectrometerSettings& settings);

  SpectrumPainter(const SpectrometerSettings& settings, double sampleRate);

  int FrameSize() const { return mAnalyzer.FrameSize(); }
  SpectrumAnalyzer::Peak Paint(const float* samples, SpectrumSlice& slice);

 private:
  SpectrumAnalyzer mAnalyzer;
  const SpectrumColours mColours;
  const int mColumns;  // an analysis
  std::vector<float> mBrightness, mBefore;
  bool mHasBefore = false;
};

}  // namespace zarvine
