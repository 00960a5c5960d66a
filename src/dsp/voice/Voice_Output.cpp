// The last stages of a voice: effects, pan, gain, vocoder, and the way out.
#include <algorithm>
#include <cmath>

#include "dsp/voice/Voice.h"
#include "dsp/voice/VoiceExtras.h"
#include "dsp/voice/VoiceSpan.h"

namespace zarvine {

ZARVINE_HOT void Voice::RenderOutput(const VoiceSpan& span, VoiceFrames& frames, double** outputs) {
  const int first = frames.first, count = frames.count;
  double* const left = frames.sound[0];
  double* const right = frames.sound[1];
  const bool effects = state.params.IsOn(kSlotFxOn);
  mPan.Run(state.params[kSlotPan], span, frames);
  if (!frames.stereo && (effects || frames.panned || span.vocoder || span.sends)) {
    std::copy_n(left, count, right);
    frames.stereo = true;
  }
  const int channels = frames.stereo ? 2 : 1;
  if (effects) {
    for (int from = 0, to; from < count; from = to) {
      if (mDistortion.wait == 0) mDistortion.Update(state.params, span.modulation);
      to = std::min(count, from + mDistortion.wait);
      mDistortion.wait -= to - from;
      for (int c = 0; c < channels; ++c) mDistortion.Process(c, frames.sound[c] + from, to - from);
    }
    mCrusher.Process(left, right, count);
  }
  // Nothing that went wrong on the way may reach other oscillators.
  for (int c = 0; c < channels; ++c)
    if (!IsFinite(frames.sound[c], count))
      std::replace_if(
          frames.sound[c], frames.sound[c] + count, [](double x) { return !std::isfinite(x); }, 0);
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
  double* __restrict const toLeft = outputs[0] + first;
  double* __restrict const toRight = outputs[1] + first;
  for (int i = 0; i < count; ++i) {
    toLeft[i] += left[i];
    toRight[i] += rightOut[i];
  }
  mOutputEnd.Add(left, rightOut, count);
  mHasSounded |= count > 0;
  if (count > 0) state.soundsUntil = std::max(state.soundsUntil, first + count);
  if (state.monoMix) {
    const auto add = [&](double* lane) {
      for (int i = 0; i < count; ++i) lane[first + i] += (left[i] + rightOut[i]) / 2;
    };
    if (span.ownLane >= 0) add(state.monoMix->Write(span.ownLane));
    if (state.arp.on) add(state.monoMix->Write(kSharedLane));
  }
  if (span.sends) mSends.Write(state, span, frames, GivesWay(span.taps));
  if (frames.ends) FinishNote();
}

// A released note makes way for a newer one of its key.
bool Voice::GivesWay(bool taps) const {
  if (!gainEnvelope.released || currentKey < 0 || currentKey >= kKeys) return false;
  if (state.notes.voice[currentKey] != this) return true;
  if (!taps && state.activeVoices > 1) return false;
  const bool anyHeld = state.arp.on ? state.arp.heldCount > 0 : state.notes.heldCount > 0;
  const auto& held = state.arp.on ? state.arp.held : state.notes.held;
  return anyHeld && !held[currentKey];
}

}  // namespace zarvine
