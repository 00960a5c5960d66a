#include "engine/fx/FXModDelay.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

namespace {
constexpr int kSlots = 16384;           // 85 ms at 192 kHz; the longest chorus takes 60
constexpr double kMostFeedback = 0.98;  // at 1 the sound would never end, but grow
constexpr double kGlideSeconds = 0.02;  // in which a delay goes most of the way to another one
constexpr double kStepSeconds = 0.001;  // in which a step in what comes in fades
}  // namespace

FXModDelay::FXModDelay(Kind kind) : mKind(kind) { Init(mSampleRate); }

void FXModDelay::Init(double sampleRate) {
  mSampleRate = sampleRate;
  mLeft.Allocate(kSlots);
  mRight.Allocate(kSlots);
  Clear();
}

void FXModDelay::Clear() {
  mLeft.Clear();
  mRight.Clear();
  mAngle = 0;
  mCentre = Centre();
  mSwing = Swing();
  mInputs[0] = mInputs[1] = {};
  mRested = false;
  mIsNew = true;
}

void FXModDelay::Prepare() {
  mLeft.Touch();
  mRight.Touch();
}

void FXModDelay::SetParam(int index, double value) {
  if (mKind == Kind::Chorus) {
    // The number of voices changes nothing.
    if (index == kChorusDelay) mChorusDelayMs = value;
    if (index == kChorusDelay || index == kChorusVoices) return;
    if (index == kChorusMix) index = kMix;
  }
  switch (index) {
    case kRate:
      mRateHz = value;
      break;
    case kDepth:
      mDepth = value / 100;
      break;
    case kFeedback:
      mFeedback = std::min(value / 100, kMostFeedback);
      break;
    case kMix:
      mMix = value / 100;
      break;
  }
}

// In samples. The phaser's stay the same at any rate.
double FXModDelay::Centre() const {
  if (mKind == Kind::Phaser) return 10;
  return mKind == Kind::Flanger ? 0.005 * mSampleRate : mChorusDelayMs * 0.001 * mSampleRate;
}

// How far the LFO moves the delay either way, in samples.
double FXModDelay::Swing() const {
  if (mKind == Kind::Phaser) return 5 * mDepth;
  return (mKind == Kind::Flanger ? 0.003 : 0.010) * mSampleRate * mDepth;
}

void FXModDelay::Render(double* left, double* right, int frames) {
  if (mMix < kLeastMix || frames < 1) {
    mRested = true;
    return;
  }
  // The LFO starts with the sound, not with the buffer that it comes in.
  for (; mIsNew && frames > 0 && *left == 0 && *right == 0; --frames) ++left, ++right;
  if (frames == 0) return;
  mIsNew = false;
  if (mRested) {
    mInputs[0].Resume(left[0]);
    mInputs[1].Resume(right[0]);
  }
  mRested = false;
  const double fall = 1 - 1 / (kStepSeconds * mSampleRate);
  const double target = Centre(), wide = Swing(), glide = 1 / (kGlideSeconds * mSampleRate);
  double centre = mCentre, swing = mSwing;
  // The LFO turns by the same angle every frame. The right side is ahead by a part of a cycle.
  const double step = 2 * M_PI * mRateHz / mSampleRate;
  const double ahead = 2 * M_PI * (mKind == Kind::Phaser ? 0.25 : 0.01);
  const double turnSin = std::sin(step), turnCos = std::cos(step);
  const double aheadSin = std::sin(ahead), aheadCos = std::cos(ahead);
  double sine = std::sin(mAngle), cosine = std::cos(mAngle);
  const auto run = [&](auto move) {
    for (int i = 0; i < frames; ++i) {
      const double next = sine * turnCos + cosine * turnSin;
      cosine = cosine * turnCos - sine * turnSin;
      sine = next;
      move();
      const double a = mLeft.Read(centre + swing * sine);
      const double b = mRight.Read(centre + swing * (sine * aheadCos + cosine * aheadSin));
      mLeft.Write(mFeedback * a + mInputs[0].Next(left[i], fall));
      mRight.Write(mFeedback * b + mInputs[1].Next(right[i], fall));
      left[i] = (1 - mMix) * left[i] + mMix * a;
      right[i] = (1 - mMix) * right[i] + mMix * b;
    }
  };
  if (centre == target && swing == wide)
    run([] {});
  else
    run([&] {
      centre += glide * (target - centre);
      swing += glide * (wide - swing);
    });
  mCentre = std::abs(target - centre) < 1e-3 ? target : centre;
  mSwing = std::abs(wide - swing) < 1e-3 ? wide : swing;
  mAngle = std::remainder(mAngle + frames * step, 2 * M_PI);
}

}  // namespace zarvine
