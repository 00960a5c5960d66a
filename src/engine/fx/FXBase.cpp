#include "engine/fx/FXBase.h"

#include <algorithm>
#include <cmath>

#include "dsp/FrameMath.h"

namespace zarvine {

void FXBase::Clear() {
  mHeardMix = mMix;
  ClearSound();
}

void FXBase::Process(double* left, double* right, int frames) {
  const int glided = GlideMix(left, right, frames);
  if (glided < frames) Render(left + glided, right + glided, frames - glided);

  if (IsFinite(left, frames) && IsFinite(right, frames)) return;

  for (int i = 0; i < frames; ++i) {
    if (!std::isfinite(left[i])) left[i] = 0;
    if (!std::isfinite(right[i])) right[i] = 0;
  }
  Clear();
}

// Returns the frames that it took.
int FXBase::GlideMix(double* left, double* right, int frames) {
  constexpr int kPiece = 64;
  const double target = mMix;
  int done = 0;
  while (done < frames && mHeardMix != target) {
    const int count = std::min(kPiece, frames - done);
    double *const l = left + done, *const r = right + done;
    double dryLeft[kPiece], dryRight[kPiece];
    std::copy_n(l, count, dryLeft);
    std::copy_n(r, count, dryRight);
    mMix = 1;
    Render(l, r, count);
    mMix = target;
    for (int i = 0; i < count; ++i) {
      FollowKnob(mHeardMix, target);
      l[i] = dryLeft[i] + mHeardMix * (l[i] - dryLeft[i]);
      r[i] = dryRight[i] + mHeardMix * (r[i] - dryRight[i]);
    }
    done += count;
  }
  return done;
}

}  // namespace zarvine
