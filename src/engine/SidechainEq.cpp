#include "engine/SidechainEq.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace zarvine {
namespace {

constexpr double kShelfSlope = 0.707;

BiquadCoefficients Divide(double b0, double b1, double b2, double a0, double a1, double a2) {
  return {b0 / a0, b1 / a0, b2 / a0, a1 / a0, a2 / a0};
}

// The published biquad shelves; `side` is 1 for the low one and -1 for the high one.
BiquadCoefficients Shelf(double side, double hz, double gain, double sampleRate) {
  const double w = 2 * M_PI * hz / sampleRate, cosine = std::cos(w);
  const double a = std::pow(10, gain / 40);
  const double alpha = std::sin(w) / 2 * std::sqrt((a + 1 / a) * (1 / kShelfSlope - 1) + 2);
  const double root = 2 * std::sqrt(a) * alpha, c = side * cosine;
  return Divide(a * (a + 1 - (a - 1) * c + root),      //
                side * 2 * a * (a - 1 - (a + 1) * c),  //
                a * (a + 1 - (a - 1) * c - root),      //
                a + 1 + (a - 1) * c + root,            //
                side * -2 * (a - 1 + (a + 1) * c),     //
                a + 1 + (a - 1) * c - root);
}

BiquadCoefficients Peak(double hz, double gain, double sampleRate) {
  const double w = 2 * M_PI * hz / sampleRate, alpha = std::sin(w) / 2;
  const double a = std::pow(10, gain / 40), c = -2 * std::cos(w);
  return Divide(1 + alpha * a, c, 1 - alpha * a, 1 + alpha / a, c, 1 - alpha / a);
}

}  // namespace

void SidechainEq::Tune(double low, double mid, double high, double sampleRate) {
  const double wanted[4] = {low, mid, high, sampleRate};
  if (std::equal(std::begin(wanted), std::end(wanted), mTuned)) return;
  std::copy(std::begin(wanted), std::end(wanted), mTuned);
  mStages[0].c = Shelf(1, 200, low, sampleRate);
  mStages[1].c = Peak(1000, mid, sampleRate);
  mStages[2].c = Shelf(-1, 4000, high, sampleRate);
}

void SidechainEq::Process(double* lane, int n) {
  for (Stage& s : mStages) {
    for (int t = 0; t < n; ++t) {
      const double x = lane[t];
      const double y = s.c.b0 * x + s.c.b1 * s.x1 + s.c.b2 * s.x2 - s.c.a1 * s.y1 - s.c.a2 * s.y2;
      s.x2 = s.x1;
      s.x1 = x;
      s.y2 = s.y1;
      s.y1 = lane[t] = y;
    }
    // One bad input sample must not silence the vocoder for good.
    if (!std::isfinite(s.y1) || !std::isfinite(s.y2)) {
      s = Stage{s.c};
      std::fill_n(lane, n, 0.0);
    }
  }
}

}  // namespace zarvine
