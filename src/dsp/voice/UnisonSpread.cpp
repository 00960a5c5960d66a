#include "dsp/voice/UnisonSpread.h"

#include <algorithm>
#include <cmath>

#include "dsp/DspTables.h"

namespace zarvine {

void UnisonSpread::Set(int newCount, double newDetune, double newWidth, double newPan) {
  if (count == newCount && std::abs(detune - newDetune) <= 0.001 &&
      std::abs(width - newWidth) <= 0.001 && std::abs(pan - newPan) <= 0.001)
    return;
  count = newCount;
  detune = newDetune;
  width = newWidth;
  pan = newPan;
  for (int u = 0; u < count; ++u) {
    const double x = count > 1 ? 2.0 * u / (count - 1) - 1 : 0;
    const double side = (0.4 * x * x + 0.6) * x;
    const double angle = (std::clamp(side * width + pan, -1.0, 1.0) + 1) * 0.25 * 3.14159265;
    ratio[u] = FastExp2(side * detune * 50 / 1200);
    left[u] = std::cos(angle) / std::sqrt(count);
    right[u] = std::sin(angle) / std::sqrt(count);
  }
}

}  // namespace zarvine
