// The last stages of a voice: effects, pan, gain, vocoder, and the way out.
#include <algorithm>
#include <cmath>

#include "dsp/Voice.h"
#include "dsp/VoiceExtras.h"
#include "dsp/VoiceSpan.h"

namespace zarvine {

// Turns the stereo image: a quarter of a half circle either way.
void Voice::RunPan(const VoiceSpan& span, VoiceFrames& frames) {
  const VoiceModulation& sum = span.modulation;
  const double pan = state.params[kSlotPan];
  const bool centred = std::abs(pan + sum[kSlotPan]) < 1e-5 &&
                       (mPan.value == SmoothedControl::kUnset || std::abs(mPan.value) < 1e-5);
  frames.panned = !centred || sum.Moves(kSlotPan);
  if (!frames.panned) return;
  Frames position;
  sum.Evaluate(kSlotPan, frames.first, frames.count, position);
  for (int i = 0; i < frames.count; ++i) position[i] += pan;
  mPan.Follow(position, 0.01, frames.count);
  for (int i = 0; i < frames.count; ++i) {
    const double angle = std::clamp(position[i], -1.0, 1.0) * 0.7853981633974483;
    if (std::abs(angle - mPanAngle) > 1e-7) {
      mPanAngle = angle;
      mPanCosine = std::cos(angle);
      mPanSine = std::sin(angle);
    }
    frames.panCosine[i] = mPanCosine;
    frames.panSine[i] = mPanSine;
  }
}

ZARVINE_BOTH void Voice::RenderOutput(const VoiceSpan& span, VoiceFrames& frames,
                                      double** outputs) {
  const int first = frames.first, count = frames.count;
  double* const left = frames.sound[0];
  double* const right = frames.sound[1];
  const bool effects = state.params.IsOn(kSlotFxOn);
  RunPan(span, frames);
  if (!frames.stereo && (effects || frames.panned || span.vocoder || span.sends)) {
    std::copy_n(left, count, right);
    frames.stereo = true;
  }
  const int channels = frames.stereo ? 2 : 1;
  if (effects) {
    for (int c = 0; c < channels; ++c) mDistortion.Process(c, frames.sound[c], count);
    mCrusher.Process(left, right, count);
  }
  // Nothing that went wrong on the way may reach other oscillators.
  for (int c = 0; c < channels; ++c)
    if (!IsFinite(frames.sound[c], count)) std::fill_n(frames.sound[c], count, 0.0);
  if (span.sends)
    for (int c = 0; c < 2; ++c) std::copy_n(frames.sound[c], count, frames.forOthers[c]);

  if (state.dcBlocker)
    for (int c = 0; c < channels; ++c) mDcBlockers[c].Process(frames.sound[c], count);
  if (frames.panned)
    for (int i = 0; i < count; ++i) {
      const double l = left[i], r = right[i];
      left[i] = l * frames.panCosine[i] - r * frames.panSine[i];
      right[i] = l * frames.panSine[i] + r * frames.panCosine[i];
    }
  for (int c = 0; c < channels; ++c) Scale(frames.sound[c], frames.gain, count);
  if (span.vocoder)
    mExtras.carrier.Process(left, right, first, count, state.vocoderEnvelopes, state.sampleRate,
                            state.params[kSlotVocSibilance], state.sidechainLeft,
                            state.sidechainRight);
  if (channels == 1) mDcBlockers[1] = mDcBlockers[0];

  const double* const rightOut = frames.sound[channels - 1];
  Add(outputs[0] + first, left, count);
  Add(outputs[1] + first, rightOut, count);
  mOutputEnd.Add(left, rightOut, count);
  mHasSounded |= count > 0;
  if (state.monoMix) {
    const auto add = [&](double* lane) {
      for (int i = 0; i < count; ++i) lane[first + i] += (left[i] + rightOut[i]) / 2;
    };
    if (span.ownLane >= 0) add(state.monoMix->Write(span.ownLane));
    if (state.arp.on) add(state.monoMix->Write(kSharedLane));
  }
  if (span.sends) WriteSends(span, frames);
  if (frames.ends) FinishNote();
}

}  // namespace zarvine
