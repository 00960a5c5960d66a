#include "dsp/LfoShapes.h"

#include <cmath>

namespace zarvine {

double LfoShapeValue(int shape, int cycle, double x) {
  switch (shape) {
    case kLfoSine:
      return std::sin(2 * M_PI * x);
    case kLfoTriangle:
      return x < 0.5 ? 4 * x - 1 : 3 - 4 * x;
    case kLfoSawUp:
      return 2 * x - 1;
    case kLfoSawDown:
      return 1 - 2 * x;
    case kLfoSquare:
      return x < 0.5 ? 1 : -1;
    case kLfoExpRampUp:
      return 2 * x * x - 1;
    case kLfoExpRampDown:
      return 2 * (1 - x) * (1 - x) - 1;
    case kLfoNoise: {
      const double glide = (1 - std::cos(M_PI * x)) / 2;
      return (1 - glide) * RandomHash(cycle) + glide * RandomHash(cycle + 1);
    }
    case kLfoRandomSquare:
      return RandomHash(cycle);
    default:
      return 0;
  }
}

double RandomHash(int number) {
  constexpr int kMask = 0x3fffffff;
  const double x = 43758.5453 * std::sin((number & kMask) * 12.9898 + 78.233);
  return 2 * (x - std::floor(x)) - 1;
}

}  // namespace zarvine
