#include "fxedition/engine/BlendSignals.h"

#include <algorithm>
#include <cmath>

#include "dsp/BlendModes.h"
#include "dsp/FrameMath.h"

namespace fxedition {

namespace {

// From 0 to 1 around x = 0.
double Logistic(double x) { return 1 / (1 + std::exp(-x)); }

// From multiply to screen while the reference rises through 0.
double Overlay(double a, double b, double reference) {
  const double t = std::clamp((reference + 0.05) * 10, 0.0, 1.0);
  const double multiply = 2 * a * b, screen = 1 - 2 * (1 - a) * (1 - b);
  return multiply + zarvine::Smoothstep(t) * (screen - multiply);
}

}  // namespace

double blendSignals(double a, double b, int mode) {
  switch (mode) {
    case zarvine::kBlendOverlay:
      return Overlay(a, b, a);
    case zarvine::kBlendHardLight:
      return Overlay(a, b, b);
    case zarvine::kBlendGreater:
      return b + Logistic(20 * (a - b)) * (a - b);
    case zarvine::kBlendLess:
      return b + Logistic(20 * (b - a)) * (a - b);
    case zarvine::kBlendEqual:
      return a * std::exp(-200 * (a - b) * (a - b));
    case zarvine::kBlendGate:
      return a * Logistic(40 * b);
    case zarvine::kBlendRectify:
      return (std::sqrt((a + b) * (a + b) + 0.0001) + a + b) / 2;
    case zarvine::kBlendSpectral:  // of the instrument alone
      return a;
    default:
      return zarvine::BlendSamples(a, b, mode);
  }
}

}  // namespace fxedition
