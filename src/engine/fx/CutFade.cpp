#include "engine/fx/CutFade.h"

#include <algorithm>
#include <utility>

#include "dsp/FrameMath.h"

namespace zarvine {

namespace {

constexpr int kStretch = 64;  // frames

}  // namespace

void CutFade::Process(double* left, double* right, int frames) {
  if (!left) std::swap(left, right);
  if (!left) return;
  if (!right) right = left;
  const int wanted = std::exchange(mWanted, 0);
  // Silence hides nothing, and a note that begins keeps its attack.
  if (wanted > 0 && (std::exchange(mEnters, false) || IsHeard())) {
    mLeft = mLength = wanted;
    SignalEnd end = mEnd;
    end.peak = {std::max(end.peak.left, mPeak.left), std::max(end.peak.right, mPeak.right)};
    mOld.Begin(end, mLength);
  }
  for (int i = 0; i < frames && mLeft > 0; ++i, --mLeft) {
    const double u = double(mLength - mLeft + 1) / mLength, rise = Smoothstep(u);
    const StereoValue old = mOld.At(u);
    left[i] = left[i] * rise + old.left;
    if (right != left) right[i] = right[i] * rise + old.right;
  }
  Remember(left, right, frames);
}

// Only what was heard last bounds the way out: by frames, as blocks may have any length.
void CutFade::Remember(const double* left, const double* right, int frames) {
  const int begun = (frames - mStretchLeft + kStretch - 1) / kStretch;
  int at = 0;
  if (begun > 2) {  // the last two are all that stays
    at = mStretchLeft + (begun - 2) * kStretch;
    mStretchLeft = 0;
  }
  for (int count; at < frames; at += count) {
    if (mStretchLeft == 0) {
      mPeak = std::exchange(mEnd.peak, {});
      mStretchLeft = kStretch;
    }
    count = std::min(frames - at, mStretchLeft);
    mEnd.Add(left + at, right + at, count);
    mStretchLeft -= count;
  }
}

}  // namespace zarvine
