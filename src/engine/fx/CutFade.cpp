#include "engine/fx/CutFade.h"

#include <algorithm>
#include <utility>

namespace zarvine {

void CutFade::Process(double* left, double* right, int frames) {
  if (!left) std::swap(left, right);
  if (!left) return;
  if (!right) right = left;
  const int wanted = std::exchange(mWanted, 0);
  if (wanted > 0 && IsHeard()) {  // silence hides nothing
    mLeft = mLength = wanted;
    mOld.Begin(mEnd, mLength);
  }
  for (int i = 0; i < frames && mLeft > 0; ++i, --mLeft) {
    const double u = double(mLength - mLeft + 1) / mLength, rise = (3 - 2 * u) * u * u;
    const StereoValue old = mOld.At(u);
    left[i] = left[i] * rise + old.left;
    if (right != left) right[i] = right[i] * rise + old.right;
  }
  mEnd.peak = {};  // only what was heard last bounds the way out
  mEnd.Add(left, right, frames);
}

}  // namespace zarvine
