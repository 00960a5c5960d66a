#pragma once

#include "dsp/FrameMath.h"

namespace zarvine {

// Resonance rings at many times the level of what is played through it, which hurts ears and
// loudspeakers. As in an analogue filter it bends softly, from +6 dBFS on.
constexpr double kResonanceBendsFrom = 1.9952623149688795;

inline bool MayBendResonance(const double* samples, int frames) {
  return PeakOf(samples, frames, 0) > kResonanceBendsFrom;
}

// Takes what a filter gives at the level at which it is heard, in place. `entering` is how high
// what enters the filter comes, at the same level: that may be loud, and passes as it is. So the
// lower the `resonance` (0..1), the more has to ring above it before anything bends.
void BendResonance(double* samples, const double* entering, const double* resonance, int frames);

}  // namespace zarvine
