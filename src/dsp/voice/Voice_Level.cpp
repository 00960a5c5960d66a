// How loud a voice is: envelope, velocity, volume, and the fade that ends it.
#include <algorithm>
#include <cmath>
#include <utility>

#include "dsp/FrameMath.h"
#include "dsp/voice/Voice.h"
#include "dsp/voice/VoiceSpan.h"

namespace zarvine {

namespace {
constexpr int kClosingFade = 512;  // frames
}  // namespace

void Voice::SetEnvelopeTimes(const VoiceSpan& span) {
  const VoiceModulation& sum = span.modulation;
  const SlotValues& params = state.params;
  const double attack = params[kSlotAttack], decay = params[kSlotDecay];
  const double release = params[kSlotRelease];
  const bool moves = sum.Worth(kSlotAttack) != 0 || sum.Worth(kSlotDecay) != 0 ||
                     sum.Worth(kSlotSustain) != 0 || sum.Worth(kSlotRelease) != 0;
  const auto moved = [&](double ms, int slot) {
    return moves ? NormalizedToEnvelopeTime(EnvelopeTimeToNormalized(ms) + sum[slot]) : ms;
  };
  gainEnvelope.SetTimeConstant(
      kEnvelopeAttack,
      moves ? NormalizedToAttackTime(AttackTimeToNormalized(attack) + sum[kSlotAttack]) : attack);
  gainEnvelope.SetTimeConstant(kEnvelopeDecay, moved(decay, kSlotDecay));
  gainEnvelope.SetTimeConstant(kEnvelopeRelease, moved(release, kSlotRelease));
}

// The level follows the envelope, which may jump, without clicking.
ZARVINE_HOT void Voice::FollowEnvelope(const double* envelope, double* out, int count) {
  int i = 0;
  double level = amplitudeLevel;
  for (; i < count && mCrossfadeCount > 0; ++i, --mCrossfadeCount) {
    const double u = mCrossfadePosition = std::min(1.0, mCrossfadePosition + mCrossfadeStep);
    out[i] = level = Smoothstep(u) * envelope[i];
  }
  if (i < count && std::abs(envelope[i] - level) < 1e-12 && IsSteady(envelope + i, count - i)) {
    level = envelope[i];
    std::fill(out + i, out + count, level);
    i = count;
  }
  const double rise = state.params[kSlotAttack] <= 0.001 ? 1 : 0.5;
  while (i < count) {
    for (; i < count && envelope[i] >= level; ++i)
      out[i] = level = level * (1 - rise) + envelope[i] * rise;
    for (; i < count && envelope[i] < level; ++i)
      out[i] = level = level * 0.85 + envelope[i] * 0.15;
  }
  amplitudeLevel = level;
}

// Once a released voice is silent it fades for good, whatever others play: where they are depends
// on the buffer.
ZARVINE_HOT void Voice::RunClosingFade(VoiceFrames& frames, const double* level, int wanted) {
  frames.ends = 0;
  if (!IsReleased()) {
    frames.count = wanted;
    std::fill_n(frames.fade, wanted, 1.0);
    return;
  }
  frames.count = 0;
  for (int i = 0; i < wanted && !frames.ends; ++i) {
    if (closingFadeCount == 0 && level[i] < 1e-4) closingFadeCount = kClosingFade;
    frames.fade[i] = 1;
    if (closingFadeCount > 0) {
      frames.fade[i] = double(--closingFadeCount) / kClosingFade;
      if (closingFadeCount == 0) frames.ends = i + 1;
    }
    if (level[i] >= 1e-5) frames.count = i + 1;
  }
}

ZARVINE_HOT void Voice::RunLevels(const VoiceSpan& span, VoiceFrames& frames, int wanted) {
  const VoiceModulation& sum = span.modulation;
  const int first = frames.first;
  Frames sustain, envelope, level;
  const double* sustainLane = span.sustain + first;
  if (sum.Moves(kSlotSustain) || sum.Worth(kSlotSustain) != 0) {
    sum.Evaluate(kSlotSustain, first, wanted, sustain);
    for (int i = 0; i < wanted; ++i)
      sustain[i] = std::clamp(sustainLane[i] + 0.5 * sustain[i], 0.0, 1.0);
    sustainLane = sustain;
  }
  gainEnvelope.Render(sustainLane, envelope, wanted);
  FollowEnvelope(envelope, level, wanted);
  RunClosingFade(frames, level, wanted);

  const int count = frames.count;
  mVelocity.Follow(mVelocityTarget, kVelocityFollow, frames.velocity, count);
  const double volume = state.params[kSlotVolume];
  const bool moved = std::exchange(mVolumeMoves, sum.Moves(kSlotVolume));
  if (mVolumeMoves) {
    sum.Evaluate(kSlotVolume, first, count, frames.gain);
    for (int i = 0; i < count; ++i)
      frames.gain[i] = std::max(0.0, span.volume[first + i] + frames.gain[i]);
    if (count > 0) mVolume.value = frames.gain[count - 1];
  } else {
    if (moved) mVolume.Reset();  // it has arrived
    mVolume.Follow(std::max(0.0, volume + sum.Worth(kSlotVolume)), kGainPart, frames.gain, count);
  }
  const double sensitivity = state.params[kSlotVelSens];
  if (sensitivity > 0 || mSensitivity.value > 0 || sum.Moves(kSlotVelSens) ||
      sum[kSlotVelSens] != 0) {
    Frames knob, depth;
    mSensitivity.Follow(sensitivity, kGainPart, knob, count);
    sum.Evaluate(kSlotVelSens, first, count, depth);
    for (int i = 0; i < count; ++i) {
      depth[i] = std::clamp(knob[i] + 0.5 * depth[i], 0.0, 1.0);
      if (depth[i] > 0.001) frames.gain[i] *= 1 - (1 - frames.velocity[i]) * depth[i];
    }
  } else if (count > 0) {
    mSensitivity.value = 0;  // from here it glides
  }
  if (closingFadeCount > 0 || frames.ends) Scale(frames.gain, frames.fade, count);
  frames.rising = std::min(count, mRiseLeft);
  for (int i = 0; i < frames.rising; ++i)
    frames.rise[i] = Smoothstep(1 - double(--mRiseLeft) / mRiseLength);
  // The bands of a vocoder ring on, so there it fades in behind them.
  if (!span.vocoder) Scale(frames.gain, frames.rise, frames.rising);
  if (span.sends)
    for (int i = 0; i < count; ++i)
      frames.sendGain[i] = frames.gain[i] * std::max(envelope[i], level[i]);
  Scale(frames.gain, level, count);
}

}  // namespace zarvine
