#include "dsp/ResonanceLimit.h"

#include <cmath>

#include "dsp/FrameMath.h"

namespace zarvine {

ZARVINE_HOT void LimitResonance(double* samples, int frames) {
  // +6 and +7 dBFS. DC blockers lift the flanks of what was bent: the rest is theirs.
  constexpr double kBendsFrom = 1.9952623149688795, kMost = 2.2387211385683395;
  constexpr double kRoom = kMost - kBendsFrom;
  if (PeakOf(samples, frames, 0) <= kBendsFrom) return;
  for (int i = 0; i < frames; ++i) {
    const double over = (std::abs(samples[i]) - kBendsFrom) / kRoom;
    const double bent = kBendsFrom + kRoom * (over / std::sqrt(1 + over * over));
    if (over > 0) samples[i] = std::copysign(bent, samples[i]);
  }
}

}  // namespace zarvine
