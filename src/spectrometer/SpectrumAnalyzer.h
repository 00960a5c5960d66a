#pragma once

#include <vector>

#include "dsp/Fft.h"
#include "spectrometer/SpectrometerSettings.h"

namespace zarvine {

constexpr int kAnalysisWindows = 6;
const char* GetWindowShortName(int window);

// Turns the newest samples into one column of brightness, from the lowest frequency up. A full
// scale sine reads 0 dB whatever the window.
class SpectrumAnalyzer {
 public:
  struct Peak {  // the strongest frequency
    float hz = 0, dB = -120;
  };

  // Takes window, fftSize, logCurve and gating, all within their ranges.
  SpectrumAnalyzer(const SpectrometerSettings& settings, double sampleRate, int rows);

  int FrameSize() const { return mFft.Size(); }
  int Rows() const { return int(mRows.size()); }
  Peak Analyze(const float* samples, float* brightness);  // 0 to 1; allocates nothing

 private:
  // The bins that a row of the picture shows; a row between two of them lies `fraction` above the
  // first.
  struct RowBand {
    int first = 0, last = 0;
    float fraction = 0;
  };
  Peak FindPeak() const;
  float LevelOf(const RowBand& band) const;  // dB

  const Fft mFft;
  const float mBinWidth;  // Hz
  const float mFloor;     // dB
  std::vector<float> mWindow, mWindowed, mRe, mIm, mPower;
  std::vector<RowBand> mRows;
};

}  // namespace zarvine
