#include "dsp/ResonanceLimit.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

ZARVINE_HOT void BendResonance(double* samples, const double* entering, const double* resonance,
                               int frames) {
  // It never comes higher than by 1 dB. DC blockers lift the flanks of what was bent.
  constexpr double kRoom = 0.12201845430196334;
  constexpr double kNone = 1e-9;  // resonance that bends nothing
  for (int i = 0; i < frames; ++i) {
    const double from = std::max(kResonanceBendsFrom, entering[i] / std::max(resonance[i], kNone));
    const double room = kRoom * from, over = (std::abs(samples[i]) - from) / room;
    const double bent = from + room * (over / std::sqrt(1 + over * over));
    if (over > 0) samples[i] = std::copysign(bent, samples[i]);
  }
}

}  // namespace zarvine
