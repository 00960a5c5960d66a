#include "engine/fx/FXCompressor.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

namespace {
constexpr double kFollowSeconds = 0.005;
}  // namespace

void FXCompressor::Init(double sampleRate) {
  mSampleRate = sampleRate;
  UpdateTimes();
  Clear();
}

void FXCompressor::Clear() {
  mEnvelope = 0;
  mThresholdNow = mThreshold;
  mSlopeNow = mSlope;
}

void FXCompressor::SetParam(int index, double value) {
  switch (index) {
    case kThreshold:
      mThreshold = std::pow(10, value / 20);
      break;
    case kRatio:
      mSlope = 1 - 1 / value;
      break;
    case kAttack:
      mAttackMs = value;
      UpdateTimes();
      break;
    case kRelease:
      mReleaseMs = value;
      UpdateTimes();
      break;
    case kMix:
      mMix = value / 100;
      break;
  }
}

void FXCompressor::UpdateTimes() {
  mAttackKeep = std::exp(-1 / (mAttackMs * 0.001 * mSampleRate));
  mReleaseKeep = std::exp(-1 / (mReleaseMs * 0.001 * mSampleRate));
}

// With the mix at 0 the envelope goes on, so that the gain is right when it is turned up.
void FXCompressor::Render(double* left, double* right, int frames) {
  // A small turn of either knob can change the gain a lot.
  const double follow = 1 / (kFollowSeconds * mSampleRate);
  double envelope = mEnvelope;
  for (int i = 0; i < frames; ++i) {
    mThresholdNow += follow * (mThreshold - mThresholdNow);
    mSlopeNow += follow * (mSlope - mSlopeNow);
    const double level = std::max(std::abs(left[i]), std::abs(right[i]));
    const double keep = level > envelope ? mAttackKeep : mReleaseKeep;
    envelope = (1 - keep) * level + keep * envelope;
    double gain = 1;
    if (envelope > mThresholdNow) gain = std::pow(mThresholdNow / envelope, mSlopeNow);
    const double change = gain * mMix + (1 - mMix);
    left[i] *= change;
    right[i] *= change;
  }
  mEnvelope = envelope;
}

}  // namespace zarvine
