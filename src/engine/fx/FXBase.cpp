#include "engine/fx/FXBase.h"

#include <algorithm>
#include <cmath>

#include "dsp/FrameMath.h"

namespace zarvine {

void FXBase::Clear() {
  mHeardMix = mMix;
  ClearSound();
  mIsEmpty = mIsWaiting = true;
}

void FXBase::ForgetOldSound() {
  ClearSound();
  JoinSoftly();
  mIsEmpty = mIsWaiting = true;
}

bool FXBase::ReturnsOldSound() const { return mMix >= kLeastMix && HoldsOldSound(); }
bool FXBase::WaitsForSound() const { return mMix >= kLeastMix && mIsWaiting; }

void FXBase::Process(double* left, double* right, int frames) {
  if (ReturnsOldSound()) ForgetOldSound();
  const int glided = GlideMix(left, right, frames);
  if (glided > 0 || mMix >= kLeastMix) {
    mIsEmpty = false;
    mLeftOut = 0;
  }
  if (mMix < kLeastMix) mLeftOut = std::min(mLeftOut, mKeptFrames) + frames - glided;
  if (glided < frames) Render(left + glided, right + glided, frames - glided);

  if (IsFinite(left, frames) && IsFinite(right, frames)) return;

  for (int i = 0; i < frames; ++i) {
    if (!std::isfinite(left[i])) left[i] = 0;
    if (!std::isfinite(right[i])) right[i] = 0;
  }
  Clear();
}

int FXBase::FramesToSound(const double* left, const double* right, int frames) {
  int silent = 0;
  while (mIsWaiting && silent < frames && left[silent] == 0 && right[silent] == 0) ++silent;
  if (silent < frames) mIsWaiting = false;
  return silent;
}

// Returns the frames that it took.
int FXBase::GlideMix(double* left, double* right, int frames) {
  constexpr int kPiece = 64;
  const double target = mMix;
  int done = 0;
  while (done < frames && mHeardMix != target) {
    // No further than it takes: a pedal that is left out stops at the same frame in any buffer.
    double mix[kPiece];
    int count = 0;
    while (count < std::min(kPiece, frames - done) && mHeardMix != target) {
      FollowKnob(mHeardMix, target);
      mix[count++] = mHeardMix;
    }
    double *const l = left + done, *const r = right + done;
    double dryLeft[kPiece], dryRight[kPiece];
    std::copy_n(l, count, dryLeft);
    std::copy_n(r, count, dryRight);
    mMix = 1;
    Render(l, r, count);
    mMix = target;
    for (int i = 0; i < count; ++i) {
      l[i] = dryLeft[i] + mix[i] * (l[i] - dryLeft[i]);
      r[i] = dryRight[i] + mix[i] * (r[i] - dryRight[i]);
    }
    done += count;
  }
  return done;
}

}  // namespace zarvine
