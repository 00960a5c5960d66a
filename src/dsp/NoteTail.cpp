#include "dsp/NoteTail.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "dsp/DspTables.h"
#include "dsp/FrameMath.h"

namespace zarvine {

namespace {

// Slope, per fade, with which a cubic from `value` to silence in `length` frames goes on in a
// straight line from the last two frames.
double TailSlope(double value, double previous, int length) {
  const double h = 1.0 / length;
  const double first = 2 * value - previous;
  return (first - (1 + 2 * h) * (1 - h) * (1 - h) * value) / (h * (1 - h) * (1 - h));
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

void FadeOut::Side::Begin(double value, double previous, double peak, int length) {
  start = value;
  slope = TailSlope(value, previous, length);
  const double height = std::max({peak, std::abs(value), std::abs(previous), 1e-9});
  bend = std::abs(slope) / height * std::numbers::log2e;
}

double FadeOut::Side::At(double position) const {
  const double rest = (1 - position) * (1 - position);
  const double way = position * FastExp2(-bend * std::max(position, 0.0));
  return rest * ((2 * position + 1) * start + way * slope);
}

void FadeOut::Begin(const SignalEnd& signal, int length) {
  mLeft.Begin(signal.current.left, signal.previous.left, signal.peak.left, length);
  mRight.Begin(signal.current.right, signal.previous.right, signal.peak.right, length);
}

}  // namespace zarvine
