#include "dsp/LfoShapes.h"

namespace zarvine {

double RandomHash(int number) {
  constexpr int kMask = 0x3fffffff;
  const double x = 43758.5453 * std::sin((number & kMask) * 12.9898 + 78.233);
  return 2 * (x - std::floor(x)) - 1;
}

}  // namespace zarvine
