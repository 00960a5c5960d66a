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

void FXCompressor::ClearSound() {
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
  double envelope = mEnvelope, threshold = mThresholdNow, slope = mSlopeNow;
  const double attackKeep = mAttackKeep, releaseKeep = mReleaseKeep, mix = mMix;
  const bool follows = threshold != mThreshold || slope != mSlope;
  for (int i = 0; i < frames; ++i) {
    if (follows) {
      threshold += follow * (mThreshold - threshold);
      slope += follow * (mSlope - slope);
    }
    const double level = std::max(std::abs(left[i]), std::abs(right[i]));
    // Both ways at once: the next frame would wait for the choice between them.
    const double up = (1 - attackKeep) * level + attackKeep * envelope;
    const double down = (1 - releaseKeep) * level + releaseKeep * envelope;
    envelope = level > envelope ? up : down;
    double gain = 1;
    if (envelope > threshold) gain = std::pow(threshold / envelope, slope);
    const double change = gain * mix + (1 - mix);
    left[i] *= change;
    right[i] *= change;
  }
  mEnvelope = envelope;
  // Resting knobs cost nothing.
  const auto settle = [](double now, double target) {
    return std::abs(target - now) < 1e-9 ? target : now;
  };
  mThresholdNow = settle(threshold, mThreshold);
  mSlopeNow = settle(slope, mSlope);
}

}  // namespace zarvine
