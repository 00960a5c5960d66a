#pragma once

#include <memory>
#include <vector>

namespace zarvine {

class WaveformPeaks;  // media/WaveformPeaks.h

// A decoded audio file as clips play it. Never changes once it is made.
struct ClipSample {
  std::vector<float> left;
  std::vector<float> right;                    // empty: mono
  double sampleRate = 0;                       // Hz
  std::shared_ptr<const WaveformPeaks> peaks;  // of `left`, for drawing it; null when nobody does

  int Frames() const { return int(left.size()); }
};

}  // namespace zarvine
