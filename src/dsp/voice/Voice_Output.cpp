// The last stages of a voice: effects, pan, gain, vocoder, and the way out.
#include <algorithm>
#include <cmath>

#include "dsp/MultiModeFilter.h"
#include "dsp/voice/Voice.h"
#include "dsp/voice/VoiceExtras.h"
#include "dsp/voice/VoiceSpan.h"

namespace zarvine {

namespace {

// Pans by turning the stereo image.
ZARVINE_KERNEL void Turn(VoiceFrames& frames) {
  double* const left = frames.sound[0];
  double* const right = frames.sound[1];
  for (int i = 0; i < frames.count; ++i) {
    const double l = left[i], r = right[i];
    left[i] = l * frames.panCosine[i] - r * frames.panSine[i];
    right[i] = l * frames.panSine[i] + r * frames.panCosine[i];
  }
}

}  // namespace

ZARVINE_HOT void Voice::RenderOutput(const VoiceSpan& span, VoiceFrames& frames, double** outputs) {
  const int count = frames.count;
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
    mDistortion.Run(state.params, span, frames);
    mCrusher.Process(left, right, count);
  }
  // Nothing that went wrong on the way may reach other oscillators.
  for (int c = 0; c < channels; ++c) RemoveNonFinite(frames.sound[c], count);
  if (span.sends)
    for (int c = 0; c < 2; ++c) std::copy_n(frames.sound[c], count, frames.forOthers[c]);

  for (int c = 0; c < channels; ++c) {
    DcBlocker& blocker = mDcBlockers[c];
    state.dcBlocker ? blocker.Process(frames.sound[c], count)
                    : blocker.Pass(frames.sound[c], count);
  }
  if (channels == 1) mDcBlockers[1] = mDcBlockers[0];
  if (frames.panned) Turn(frames);
  for (int c = 0; c < channels; ++c) {
    Scale(frames.sound[c], frames.gain, count);
    VoiceFilter::LimitResonance(span, frames, frames.gain, &mDcBlockers[c], frames.sound[c]);
  }
  if (span.vocoder) {
    mExtras.carriers[index].Process(left, right, frames.first, count, state.vocoderEnvelopes,
                                    state.sampleRate, state.params[kSlotVocSibilance],
                                    state.sidechainLeft, state.sidechainRight);
    for (double* side : frames.sound) Scale(side, frames.rise, frames.rising);
  }

  AddToMix(span, frames, outputs);
  if (span.sends) mSends.Write(state, span, frames, GivesWay(span.taps));
  if (frames.ends) {
    EndNoteLfos(frames.first + frames.ends, span.first + span.frames);
    Free();
  }
}

ZARVINE_HOT void Voice::AddToMix(const VoiceSpan& span, const VoiceFrames& frames,
                                 double** outputs) {
  const int first = frames.first, count = frames.count;
  const double* const left = frames.sound[0];
  const double* const right = frames.sound[frames.stereo];
  double* __restrict const toLeft = outputs[0] + first;
  double* __restrict const toRight = outputs[1] + first;
  for (int i = 0; i < count; ++i) {
    toLeft[i] += left[i];
    toRight[i] += right[i];
  }
  mOutputEnd.Add(left, right, count);
  mHasSounded |= count > 0;
  if (count > 0) state.soundsUntil = std::max(state.soundsUntil, first + count);
  if (!state.monoMix) return;
  const auto addMono = [&](double* lane) {
    for (int i = 0; i < count; ++i) lane[first + i] += (left[i] + right[i]) / 2;
  };
  if (span.ownLane >= 0) addMono(state.monoMix->Write(span.ownLane));
  if (state.arp.on) addMono(state.monoMix->Write(kSharedLane));
}

// A released note makes way for a newer one of its key.
bool Voice::GivesWay(bool taps) const {
  if (!IsReleased() || !IsKey(currentKey)) return false;
  if (state.notes.voice[currentKey] != this) return true;
  if (!taps && state.activeVoices > 1) return false;
  const bool anyHeld = state.arp.on ? state.arp.heldCount > 0 : state.notes.heldCount > 0;
  const auto& held = state.arp.on ? state.arp.held : state.notes.held;
  return anyHeld && !held[currentKey];
}

}  // namespace zarvine
