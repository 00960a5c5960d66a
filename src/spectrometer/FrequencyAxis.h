#pragma once

#include <algorithm>
#include <cmath>

namespace zarvine {

// The picture's height as frequencies: 0 is 20 Hz, at the bottom, 1 the highest that is shown.
// Logarithmic, and bent: a curve below 1 gives high frequencies more room, above 1 low ones.
struct FrequencyAxis {
  static constexpr float kLowest = 20;  // Hz

  float highest = 20000;  // Hz
  float curve = 1;

  FrequencyAxis(double sampleRate, float bend)
      : highest(std::min(float(sampleRate) / 2, 20000.0f)), curve(bend) {}

  float FrequencyAt(float position) const {
    return kLowest * std::pow(highest / kLowest, std::pow(position, curve));
  }
  float PositionOf(float frequency) const {
    if (frequency <= kLowest) return 0;
    if (frequency >= highest) return 1;
    return std::pow(std::log(frequency / kLowest) / std::log(highest / kLowest), 1 / curve);
  }
};

}  // namespace zarvine
