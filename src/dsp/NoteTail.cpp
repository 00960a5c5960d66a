#include "dsp/NoteTail.h"

#include <algorithm>
#include <cmath>

#include "dsp/FrameMath.h"

namespace zarvine {

namespace {

// Slope, per fade, with which a cubic from `value` to silence in `length` frames goes on in a
// straight line from the last two frames. `bound` keeps a noisy end from throwing it far out.
double StartSlope(double value, double previous, double bound, int length) {
  const double h = 1.0 / length;
  const double first = 2 * value - previous;
  const double slope = (first - (1 + 2 * h) * (1 - h) * (1 - h) * value) / (h * (1 - h) * (1 - h));
  const double limit = 8 * std::max({bound, std::abs(value), std::abs(previous), 1e-9});
  return std::clamp(slope, -limit, limit);
}

}  // namespace

ZARVINE_HOT void SignalEnd::Add(const double* left, const double* right, int count) {
  if (count == 0) return;
  const int before = count - 2;
  previous = before < 0 ? current : StereoValue{left[before], right[before]};
  current = {left[count - 1], right[count - 1]};
  peak.left = PeakOf(left, count, peak.left);
  peak.right = left == right ? std::max(peak.left, peak.right) : PeakOf(right, count, peak.right);
}

void FadeOut::Begin(const SignalEnd& signal, int length) {
  start = signal.current;
  slope.left = StartSlope(start.left, signal.previous.left, signal.peak.left, length);
  slope.right = StartSlope(start.right, signal.previous.right, signal.peak.right, length);
}

StereoValue FadeOut::At(double position) const {
  const double rest = (1 - position) * (1 - position);
  const double value = (2 * position + 1) * rest, tangent = position * rest;
  return {value * start.left + tangent * slope.left, value * start.right + tangent * slope.right};
}

}  // namespace zarvine
