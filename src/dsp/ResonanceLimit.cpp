#include "dsp/ResonanceLimit.h"

#include <algorithm>
#include <cmath>

#include "dsp/MultiModeFilter.h"

namespace zarvine {

namespace {

// e^x for |x| < 0.01, to 12 digits.
ZARVINE_KERNEL double ExpNearZero(double x) {
  return 1 + x * (1 + x * (1.0 / 2 + x * (1.0 / 6 + x * (1.0 / 24))));
}

}  // namespace

// Instead of the level that falls, what enters rises by as much: so frames don't wait for those
// before them.
ZARVINE_HOT void EnteringLevel::Follow(const double* left, const double* right, int frames,
                                       double sampleRate, double& level) {
  constexpr double kSeconds = 0.5;  // until a third is left; the longest waves come back before
  mBefore = level;
  mFall = 1 / (kSeconds * sampleRate);
  for (int i = 0; i < frames; ++i)
    mRaised[i] = std::max(std::abs(left[i]), std::abs(right[i])) * ExpNearZero(i * mFall);
  level = PeakOf(mRaised, frames, mBefore) * ExpNearZero(-frames * mFall);
}

ZARVINE_HOT void EnteringLevel::Find(double* levels, int frames) const {
  double peak = mBefore;
  for (int i = 0; i < frames; ++i) levels[i] = peak = std::max(peak, mRaised[i]);
  for (int i = 0; i < frames; ++i) levels[i] *= ExpNearZero(-i * mFall);
}

ZARVINE_HOT void BendResonance(double* samples, const double* entering, const double* resonance,
                               int style, int frames) {
  // It never comes higher than by 1 dB. DC blockers lift the flanks of what was bent.
  constexpr double kRoom = 0.12201845430196334;
  constexpr double kNone = 1e-9;  // resonance that bends nothing
  // "90DEG" rings as loud at a tenth as others do at half.
  const double slack = style == kFilterNinetyDegrees ? 0.1 : 1;
  for (int i = 0; i < frames; ++i) {
    const double above = 1 + slack * (1 / std::max(resonance[i], kNone) - 1);
    const double from = std::max(kResonanceBendsFrom, entering[i] * above);
    const double room = kRoom * from, over = (std::abs(samples[i]) - from) / room;
    const double bent = from + room * (over / std::sqrt(1 + over * over));
    if (over > 0) samples[i] = std::copysign(bent, samples[i]);
  }
}

}  // namespace zarvine
