#include "engine/fx/FXBase.h"

#include <algorithm>
#include <cmath>

#include "dsp/FrameMath.h"

namespace zarvine {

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
  const double target = mMix;
  mIsFresh = mHeardMix < 0;
  if (mHeardMix == target || frames < 1) return 0;
  if (mHeardMix < 0) {
    if (PeakOf(right, frames, PeakOf(left, frames, 0)) > 0) mHeardMix = target;
    return 0;
  }
  constexpr int kPiece = 64;
  int done = 0;
  for (double mix = mHeardMix; done < frames && mix != target; mHeardMix = mix) {
    const int count = std::min(kPiece, frames - done);
    double *const l = left + done, *const r = right + done;
    double dryLeft[kPiece], dryRight[kPiece];
    std::copy_n(l, count, dryLeft);
    std::copy_n(r, count, dryRight);
    mMix = 1;
    Render(l, r, count);
    mMix = target;
    for (int i = 0; i < count; ++i) {
      FollowKnob(mix, target);
      l[i] = dryLeft[i] + mix * (l[i] - dryLeft[i]);
      r[i] = dryRight[i] + mix * (r[i] - dryRight[i]);
    }
    done += count;
  }
  return done;
}

}  // namespace zarvine
