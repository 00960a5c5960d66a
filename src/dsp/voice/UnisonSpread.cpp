#include "dsp/voice/UnisonSpread.h"

#include <algorithm>
#include <cmath>

#include "dsp/DspTables.h"

namespace zarvine {

namespace {

// -1..1, denser in the middle.
double SideOf(int u, int count) {
  const double x = count > 1 ? 2.0 * u / (count - 1) - 1 : 0;
  return (0.4 * x * x + 0.6) * x;
}

}  // namespace

void UnisonSpread::Set(int newCount, double newDetune, double newWidth, double newPan) {
  if (count == newCount && std::abs(detune - newDetune) <= 0.001 &&
      std::abs(width - newWidth) <= 0.001 && std::abs(pan - newPan) <= 0.001)
    return;
  count = newCount;
  detune = newDetune;
  width = newWidth;
  pan = newPan;
  for (int u = 0; u < count; ++u) {
    ratio[u] = FastExp2(SideOf(u, count) * detune * 50 / 1200);
    const Gains gains = GainsAt(width, u);
    left[u] = gains.left;
    right[u] = gains.right;
  }
}

UnisonSpread::Gains UnisonSpread::GainsAt(double someWidth, int u) const {
  const double place = std::clamp(SideOf(u, count) * someWidth + pan, -1.0, 1.0);
  const double angle = (place + 1) * 0.25 * 3.14159265;
  return {std::cos(angle) / std::sqrt(count), std::sin(angle) / std::sqrt(count)};
}

}  // namespace zarvine
