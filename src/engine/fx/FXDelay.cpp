#include "engine/fx/FXDelay.h"

#include <algorithm>
#include <cmath>
#include <type_traits>
#include <utility>

#include "dsp/ReferenceRate.h"
#include "dsp/SyncDivisionTable.h"

namespace zarvine {

namespace {
constexpr double kLongestMs = 2000;
constexpr int kLeastSlots = 131072;     // synced delays may be longer than 2 s
constexpr int kBlock = 64;              // frames
constexpr double kJumpSeconds = 0.005;  // in which other delays take over
}  // namespace

FXDelay::FXDelay() { Init(mSampleRate); }

void FXDelay::Init(double sampleRate) {
  mSampleRate = sampleRate;
  HoldSound(sampleRate);
  mBlocker.SetRate(sampleRate);
  const int slots = std::max(kLeastSlots, int(kLongestMs * 0.001 * sampleRate) + 2);
  mLeft.Allocate(slots);
  mRight.Allocate(slots);
  Clear();
}

void FXDelay::ClearSound() {
  mLeft.Clear();
  mRight.Clear();
  mTape = {};
  mInputs[0] = mInputs[1] = {};
  mBlocker.Clear();
  mDelay = Targets();
  mFeedbackNow = mFeedback;
  mBounceNow = Bounce();
  mJump = mRested = false;
  mOldGain = mOldTypeGain = 0;
}

void FXDelay::SetParam(int index, double value) {
  const auto choose = [this](auto& setting, auto to) {
    mJump |= setting != to;
    setting = to;
  };
  switch (index) {
    case kTime1:
      mTime1Ms = value;
      break;
    case kTime2:
      mTime2Ms = value;
      break;
    case kFeedback:
      mFeedback = value / 100;
      break;
    case kMix:
      mMix = value / 100;
      break;
    case kSync:
      return choose(mSync, value > 0.5);
    case kType: {
      const int old = mType;
      choose(mType, int(std::lround(value)));
      if (mType == old) return;
      mOldType = old;
      mOldTypeGain = 1;
      return;
    }
  }
}

void FXDelay::Prepare() {
  mLeft.Touch();
  mRight.Touch();
}

void FXDelay::SetTempo(double bpm, bool playing) {
  if (playing && !mPlaying) mJump = true;
  mTempo = bpm;
  mPlaying = playing;
}

FXDelay::Pair FXDelay::Targets() const {
  Pair samples{mTime1Ms * 0.001 * kReferenceRate, mTime2Ms * 0.001 * kReferenceRate};
  if (mSync) {
    const double beat = 60 / std::max(mTempo, 10.0) * kReferenceRate;
    const double longest = (mLeft.Slots() - 2) * (kReferenceRate / mSampleRate);
    // Halved, a time too long for the line still falls on the beat.
    const auto length = [&](double ms) {
      double samples = beat * SyncDivisionAt((ms - 1) / (kLongestMs - 1)).beats;
      while (samples > longest) samples /= 2;
      return samples;
    };
    samples = {length(mTime1Ms), length(mTime2Ms)};
    if (mSwing > 0.001) {
      const double shift = 0.33 * mSwing;
      samples = {std::clamp(samples.left * (1 + shift), 1.0, longest),
                 std::clamp(samples.right * (1 - shift), 1.0, longest)};
    }
  }
  if (mType == kMono) samples.right = samples.left;
  return {DelayAtRate(samples.left, mSampleRate), DelayAtRate(samples.right, mSampleRate)};
}

// What each line takes back of the echoes.
ZARVINE_KERNEL FXDelay::Pair FXDelay::TakeBack(int type, Pair echoes) {
  const auto [l, r] = echoes;
  switch (type) {
    case kTape:
      mTape.left += 0.3 * (l - mTape.left);
      mTape.right += 0.3 * (r - mTape.right);
      return {0.9 * std::tanh(1.1 * mTape.left), 0.9 * std::tanh(1.1 * mTape.right)};
    case kPingPong:
      return {r, l};
    case kMulti:
      return {(l + r) / 2, (l + r) / 2};
    default:
      return echoes;
  }
}

void FXDelay::Render(double* left, double* right, int frames) {
  if (mMix < kLeastMix) {
    mRested = true;
    return;
  }
  if (mOldTypeGain > 0) {
    const double leave = 1 / (kJumpSeconds * mSampleRate);
    return Run(left, right, frames, [&](double l, double r) {
      const Pair now = TakeBack(mType, {l, r}), old = TakeBack(mOldType, {l, r});
      const double rest = mOldTypeGain;
      mOldTypeGain = std::max(0.0, mOldTypeGain - leave);
      return Pair{now.left + rest * (old.left - now.left),
                  now.right + rest * (old.right - now.right)};
    });
  }
  const auto run = [&](auto type) {
    Run(left, right, frames, [&](double l, double r) { return TakeBack(type, {l, r}); });
  };
  switch (mType) {
    case kTape:
      return run(std::integral_constant<int, kTape>());
    case kPingPong:
      return run(std::integral_constant<int, kPingPong>());
    case kMulti:
      return run(std::integral_constant<int, kMulti>());
    default:
      return run(std::integral_constant<int, kMono>());
  }
}

// While nothing glides.
ZARVINE_HOT void FXDelay::TakeIn(const double* left, const double* right, double* inLeft,
                                 double* inRight, int frames) {
  for (int i = 0; i < frames; ++i) {
    const Pair in = Inputs(left[i], right[i]);
    inLeft[i] = in.left;
    inRight[i] = in.right;
  }
  mInputs[0].last = inLeft[frames - 1];
  mInputs[1].last = inRight[frames - 1];
  mBlocker.Process(inLeft, inRight, frames);
}

template <typename Route>
void FXDelay::RunSettled(double* left, double* right, int frames, Route& route) {
  double a[kBlock], b[kBlock], inLeft[kBlock], inRight[kBlock];
  mLeft.Read(mDelay.left, a, frames);
  mRight.Read(mDelay.right, b, frames);
  TakeIn(left, right, inLeft, inRight, frames);
  for (int i = 0; i < frames; ++i) {
    const Pair back = route(mFeedback * a[i], mFeedback * b[i]);
    inLeft[i] += back.left;
    inRight[i] += back.right;
  }
  mLeft.Write(inLeft, frames);
  mRight.Write(inRight, frames);
  for (int i = 0; i < frames; ++i) {
    left[i] = (1 - mMix) * left[i] + mMix * a[i];
    right[i] = (1 - mMix) * right[i] + mMix * b[i];
  }
}

template <typename Route>
void FXDelay::Run(double* left, double* right, int frames, Route route) {
  const Pair target = Targets();
  if (mLeft.IsEmpty()) mDelay = target;  // no echo is on its way that could glide
  const auto settled = [](double a, double b) { return std::abs(a - b) < 1e-9; };
  const auto hasArrived = [&] {
    return settled(mDelay.left, target.left) && settled(mDelay.right, target.right);
  };
  if (std::exchange(mJump, false) && !hasArrived()) {
    mOld = std::exchange(mDelay, target);
    mOldGain = 1;
  }
  Pair delay = mDelay;
  if (mRested && frames > 0) {
    const Pair first = Inputs(left[0], right[0]);
    mInputs[0].Resume(first.left);
    mInputs[1].Resume(first.right);
  }
  mRested = false;
  const double fall = SoftInput::Fall(mSampleRate);
  const double leave = 1 / (kJumpSeconds * mSampleRate);
  int i = 0;
  if (hasArrived() && mOldGain == 0 && mFeedbackNow == mFeedback && mBounceNow == Bounce() &&
      std::min(target.left, target.right) > kBlock + 1 && mInputs[0].IsOver() &&
      mInputs[1].IsOver()) {
    // Nothing glides, as nearly always: several frames at once take half the time.
    delay = mDelay = target;
    while (i < frames) {
      const int count = std::min(kBlock, frames - i);
      RunSettled(left + i, right + i, count, route);
      i += count;
    }
  }
  for (; i < frames; ++i) {
    delay.left += 0.0005 * (target.left - delay.left);
    delay.right += 0.0005 * (target.right - delay.right);
    double a = mLeft.Read(delay.left), b = mRight.Read(delay.right);
    if (mOldGain > 0) {
      a += mOldGain * (mLeft.Read(mOld.left) - a);
      b += mOldGain * (mRight.Read(mOld.right) - b);
      mOldGain = std::max(0.0, mOldGain - leave);
    }
    FollowKnob(mFeedbackNow, mFeedback);
    FollowKnob(mBounceNow, Bounce());
    const Pair back = route(mFeedbackNow * a, mFeedbackNow * b);
    Pair in = Inputs(left[i], right[i]);
    in = {mInputs[0].Next(in.left, fall), mInputs[1].Next(in.right, fall)};
    mBlocker.Process(in.left, in.right);
    mLeft.Write(in.left + back.left);
    mRight.Write(in.right + back.right);
    left[i] = (1 - mMix) * left[i] + mMix * a;
    right[i] = (1 - mMix) * right[i] + mMix * b;
  }
  mDelay = delay;
}

}  // namespace zarvine
