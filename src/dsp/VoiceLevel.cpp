// How loud a voice is: envelope, velocity, volume, and the fade that ends it.
#include <algorithm>
#include <cmath>

#include "dsp/Voice.h"
#include "dsp/VoiceSpan.h"

namespace zarvine {

namespace {
constexpr int kClosingFade = 512;  // frames

// Moves towards the target by a fixed part each frame; an unset value takes the target.
void Smooth(double& value, double target, double part) {
  value = value < -0.5 ? target : value + (target - value) * part;
}

}  // namespace

void Voice::SetEnvelopeTimes(const VoiceSpan& span) {
  const VoiceModulation& sum = span.modulation;
  const BlockValues& params = state.params;
  const auto moves = [&](std::initializer_list<int> slots) {
    return std::any_of(slots.begin(), slots.end(), [&](int s) { return sum.Worth(s) != 0; });
  };
  const auto time = [&](int slot, bool modulated) {
    return modulated ? NormalizedToEnvelopeTime(EnvelopeTimeToNormalized(params[slot]) + sum[slot])
                     : params[slot];
  };
  const bool gain = moves({kSlotAttack, kSlotDecay, kSlotSustain, kSlotRelease});
  gainEnvelope.SetTimeConstant(
      kEnvelopeAttack,
      gain ? NormalizedToAttackTime(AttackTimeToNormalized(params[kSlotAttack]) + sum[kSlotAttack])
           : params[kSlotAttack]);
  gainEnvelope.SetTimeConstant(kEnvelopeDecay, time(kSlotDecay, gain));
  gainEnvelope.SetTimeConstant(kEnvelopeRelease, time(kSlotRelease, gain));
  const bool filter = moves({kSlotFilterAttack, kSlotFilterDecay, kSlotFilterRelease});
  filterEnvelope.SetTimeConstant(kEnvelopeAttack, time(kSlotFilterAttack, filter));
  filterEnvelope.SetTimeConstant(kEnvelopeDecay, time(kSlotFilterDecay, filter));
  filterEnvelope.SetTimeConstant(kEnvelopeRelease, time(kSlotFilterRelease, filter));
}

// The level follows the envelope, which may jump, without clicking.
void Voice::FollowEnvelope(double envelope) {
  if (mCrossfadeCount > 0) {
    --mCrossfadeCount;
    mCrossfadePosition = std::min(1.0, mCrossfadePosition + mCrossfadeStep);
    const double u = mCrossfadePosition;
    amplitudeLevel = (3 - 2 * u) * u * u * envelope;
  } else if (envelope >= amplitudeLevel && state.params[kSlotAttack] <= 0.001) {
    amplitudeLevel = envelope;
  } else {
    amplitudeLevel += (envelope - amplitudeLevel) * (envelope >= amplitudeLevel ? 0.5 : 0.15);
  }
}

// Once a released voice is silent it fades for good, unless a linked oscillator still needs it.
double Voice::RunClosingFade() {
  if (closingFadeCount == 0) {
    if (amplitudeLevel >= 1e-4 || !gainEnvelope.released) {
      mSilenceCount = 0;
    } else if (mSilenceCount > 0) {
      --mSilenceCount;
    } else if (IsHeardByOthers()) {
      mSilenceCount = kClosingFade;
    } else {
      closingFadeCount = kClosingFade;
    }
  }
  return closingFadeCount > 0 ? double(--closingFadeCount) / kClosingFade : 1;
}

void Voice::RunLevels(const VoiceSpan& span, VoiceFrames& frames, int wanted) {
  const VoiceModulation& sum = span.modulation;
  const BlockValues& params = state.params;
  Frames sustain, velocityDepth, volume;
  const double* sustainLane = span.sustain + frames.first;
  if (sum.Worth(kSlotSustain) != 0 || sum.Moves(kSlotSustain)) {
    sum.Evaluate(kSlotSustain, frames.first, wanted, sustain);
    for (int i = 0; i < wanted; ++i)
      sustain[i] = std::clamp(sustainLane[i] + 0.5 * sustain[i], 0.0, 1.0);
    sustainLane = sustain;
  }
  sum.Evaluate(kSlotVelSens, frames.first, wanted, velocityDepth);
  if (sum.Moves(kSlotVolume))
    sum.Evaluate(kSlotVolume, frames.first, wanted, volume);
  else
    std::fill_n(volume, wanted, sum.Worth(kSlotVolume));

  frames.count = 0;
  frames.ends = false;
  for (int i = 0; i < wanted && !frames.ends; ++i) {
    mSmoothedVelocity += (mVelocityTarget - mSmoothedVelocity) * 0.002;
    if (std::abs(mSmoothedVelocity - mVelocityTarget) < 1e-6) mSmoothedVelocity = mVelocityTarget;
    frames.velocity[i] = mSmoothedVelocity;

    const double envelope = gainEnvelope.Process(sustainLane[i]);
    FollowEnvelope(envelope);
    const double fade = RunClosingFade();
    frames.fade[i] = fade;
    frames.ends = closingFadeCount == 0 && fade == 0;

    const double depth = std::clamp(params[kSlotVelSens] + 0.5 * velocityDepth[i], 0.0, 1.0);
    const double velocityGain = depth > 0.001 ? 1 - (1 - mSmoothedVelocity) * depth : 1;
    frames.level[i] = velocityGain * amplitudeLevel * fade;
    frames.sendLevel[i] = velocityGain * std::max(envelope, amplitudeLevel) * fade;

    const double target = std::max(0.0, params[kSlotVolume] + volume[i]);
    if (sum.Moves(kSlotVolume))
      mSmoothedVolume = target;
    else
      Smooth(mSmoothedVolume, target, 0.01);
    if (std::abs(mSmoothedVolume - target) < 1e-6) mSmoothedVolume = target;
    frames.volume[i] = mSmoothedVolume;

    // A voice that was heard at all stays audible until it is released and silent.
    if (amplitudeLevel >= 1e-5 || !gainEnvelope.released) frames.count = i + 1;
  }
}

}  // namespace zarvine
