#pragma once

#include <vector>

namespace zarvine {

// A decoded audio file as clips play it. Never changes once it is made.
struct ClipSample {
  std::vector<float> left;
  std::vector<float> right;  // empty: mono
  double sampleRate = 0;     // Hz

  int Frames() const { return int(left.size()); }
};

}  // namespace zarvine
