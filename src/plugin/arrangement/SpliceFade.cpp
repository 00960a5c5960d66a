#include "plugin/arrangement/SpliceFade.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace zarvine {

namespace {

constexpr double kFadeSeconds = 0.004;
constexpr double kForgets = 0.99;  // of a peak, each frame

}  // namespace

void SpliceFade::Clear() {
  std::fill(mCuts.begin(), mCuts.end(), 0);
  std::fill(mAttacks.begin(), mAttacks.end(), StereoValue());
  mPiece = mStep = {};
  mEnd = {};
  mLeft = 0;
}

void SpliceFade::Process(StereoBuffer& sound, int frames, double sampleRate) {
  const int length = std::max(int(kFadeSeconds * sampleRate), 1);
  const auto follow = [](double& peak, double value) {
    peak = std::max(kForgets * peak, std::abs(value));
  };
  for (size_t i = 0; i < size_t(frames); ++i) {
    double &left = sound.left[i], &right = sound.right[i];
    if (std::exchange(mCuts[i], 0)) {
      Begin({left, right}, std::exchange(mAttacks[i], {}), length);
    }
    follow(mStep.left, left - mPiece.left);
    follow(mStep.right, right - mPiece.right);
    mPiece = {left, right};
    if (mLeft > 0) {
      const StereoValue old = mOld.At(double(mLength - mLeft + 1) / mLength);
      left += old.left;
      right += old.right;
      --mLeft;
    }
    follow(mEnd.peak.left, left);
    follow(mEnd.peak.right, right);
    mEnd.previous = std::exchange(mEnd.current, {left, right});
  }
}

// What lies between the old sound and the next one fades out. A step that the sound could have made
// by itself is none.
void SpliceFade::Begin(StereoValue next, StereoValue attack, int length) {
  const auto fits = [](double from, double to, double step) {
    return std::abs(to - from) <= 1.5 * step + kSilence;
  };
  if (fits(mPiece.left, next.left, mStep.left) && fits(mPiece.right, next.right, mStep.right)) {
    return;
  }
  const auto [current, previous, peak] = mEnd;
  const StereoValue piece = next;
  if (std::max(std::abs(attack.left), std::abs(attack.right)) > std::max(peak.left, peak.right)) {
    next.left -= attack.left;
    next.right -= attack.right;
  }
  mOld.Begin({{current.left - next.left, current.right - next.right},
              {previous.left - next.left, previous.right - next.right},
              peak},
             length);
  mLeft = mLength = length;
  mPiece = piece;  // this step is none of its own
}

}  // namespace zarvine
