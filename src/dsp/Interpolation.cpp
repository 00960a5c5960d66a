/*
 * Reads values between stored samples, either by a 32-tap windowed sinc whose coefficients are
 * tabulated on first use, or by a four-point cubic that needs no table.
 */
#include "dsp/Interpolation.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace zarvine {

namespace {

constexpr int kSincPhases = 256;

using SincTable = std::array<std::array<float, kSincTaps>, kSincPhases + 1>;

// Sinc under a Blackman window, one row for each position between two frames. The rows' sums are 1.
SincTable MakeSincTable() {
  constexpr double pi = std::numbers::pi;
  SincTable table;
  // The extra last row stands for position 1, so that every row a reader picks has a next one to
  // blend with.
  for (int phase = 0; phase <= kSincPhases; ++phase) {
    double row[kSincTaps], sum = 0;
    for (int tap = 0; tap < kSincTaps; ++tap) {
      const double x = tap - kSincCentre - double(phase) / kSincPhases;
      // The formula would be 0 / 0 at the centre, where a sinc is 1.
      const double sinc = std::fabs(x) < 1e-12 ? 1 : std::sin(pi * x) / (pi * x);
      row[tap] = sinc * (0.42 + 0.5 * std::cos(pi * x / 16) + 0.08 * std::cos(2 * pi * x / 16));
      sum += row[tap];
    }
    for (int tap = 0; tap < kSincTaps; ++tap) table[phase][tap] = float(row[tap] / sum);
  }
  return table;
}

const SincTable& GetSincTable() {
  static const SincTable table = MakeSincTable();
  return table;
}

}  // namespace

float ReadSincInterpolated(const float taps[kSincTaps], float fraction) {
  const float position = fraction * kSincPhases;
  // 0.3 gives position 76.8, so row 76 blended 0.8 of the way to row 77. The clamp keeps phase + 1
  // inside the table even for a fraction of 1.
  const int phase = std::clamp(int(position), 0, kSincPhases - 1);
  const float f = position - phase;
  const auto& row = GetSincTable()[phase];
  const auto& next = GetSincTable()[phase + 1];
  float sum = 0;
  for (int i = 0; i < kSincTaps; ++i) sum += taps[i] * (row[i] + (next[i] - row[i]) * f);
  return sum;
}

float ReadCubicInterpolated(float p0, float p1, float p2, float p3, float t) {
  const float value = p1 + t * ((p2 - p0) / 2 + t * ((p0 - 2.5f * p1 + 2 * p2 - 0.5f * p3) +
                                                     t * (1.5f * (p1 - p2) + 0.5f * (p3 - p0))));
  // The curve can overshoot its points: 0, 1, 1, 0 gives 1.125 at t = 0.5.
  return std::clamp(value, -1.0f, 1.0f);
}

}  // namespace zarvine
