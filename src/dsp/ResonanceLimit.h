#pragma once

#include "dsp/FrameMath.h"

namespace zarvine {

// Resonance rings at many times the level of what is played through it, which hurts ears and
// loudspeakers. As in an analogue filter it bends softly, from +6 dBFS on.
constexpr double kResonanceBendsFrom = 1.9952623149688795;

inline bool MayBendResonance(const double* samples, int frames) {
  return PeakOf(samples, frames, 0) > kResonanceBendsFrom;
}

// How high what enters a filter has come lately, in each frame of a stretch.
class EnteringLevel {
 public:
  static constexpr int kMostFrames = 128;

  // `level` is the one before the first frame, and then the one after the last.
  void Follow(const double* left, const double* right, int frames, double sampleRate,
              double& level);
  // Of the frames that were followed. Few are loud enough to be asked for it.
  void Find(double* levels, int frames) const;

 private:
  double mRaised[kMostFrames];
  double mBefore, mFall;  // the second is per frame
};

// Takes what a filter gives at the level at which it is heard, in place. `entering` is how high
// what enters the filter comes, at the same level: that may be loud, and passes as it is. So the
// lower the `resonance` (0..1), the more has to ring above it before anything bends.
void BendResonance(double* samples, const double* entering, const double* resonance, int style,
                   int frames);

}  // namespace zarvine
