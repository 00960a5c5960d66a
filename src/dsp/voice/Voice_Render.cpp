// What a voice works out once for the time between two events, and the order of its stages.
#include <algorithm>
#include <cmath>

#include "dsp/DspTables.h"
#include "dsp/voice/Voice.h"
#include "dsp/voice/VoiceExtras.h"
#include "dsp/voice/VoiceGroup.h"
#include "dsp/voice/VoiceSpan.h"

namespace zarvine {

void Voice::ProcessSamplesAccumulating(double** inputs, double** outputs, int, int, int startIndex,
                                       int frameCount) {
  VoiceGroup alone(inputs, outputs, startIndex, frameCount);
  alone.Add(*this);
  alone.Finish();
}

bool Voice::BeginSpan(VoiceSpan& span, double** inputs, double** outputs, int first, int frames) {
  if (closingFadeCount == -1) {
    RenderTails(outputs, first, frames);
    return false;
  }

  span.first = first;
  span.frames = frames;
  span.volume = inputs[0];
  span.sustain = inputs[1];
  UpdatePitch(span);
  if (!GetBusy() && amplitudeLevel < 1e-5) {
    gainEnvelope.Reset();
    mFilter.Silence();
    return false;
  }

  const SlotValues& params = state.params;
  span.waveform = params.Whole(kSlotWaveform);
  span.filterType = params.Whole(kSlotFilterType);
  span.filterStyle = params.Whole(kSlotFilterStyle);
  span.released = IsReleased();
  FindSends(span);
  span.sourceLane = state.matchedSources ? sourceLane : laneKey;
  SumModulation(span);
  mInputs.Prepare(state, span, mExtras.spectral[index]);
  // Modulation may change the unison again before the last change has faded over. Then it waits for
  // another step, as a span may begin anywhere.
  mWaves.Prepare(params, span, mRiseLeft > 0 || span.holdsSteps ? mSwitches.Unison() : 0);
  SetEnvelopeTimes(span);
  mFilter.Prepare(params, state.sampleRate, span);
  if (params.IsOn(kSlotFxOn)) mCrusher.Update(params, span.modulation, state.sampleRate);
  if (span.waveform == kWaveSample) mSample.Refresh(state);
  span.vocoder = params.IsOn(kSlotVocoder) && state.sidechainLeft && state.sidechainRight;
  if (span.vocoder) PrepareVocoder(span);
  if (mDcFrequency != state.dcBlockerFrequency) {
    mDcFrequency = state.dcBlockerFrequency;
    for (DcBlocker& blocker : mDcBlockers)
      blocker.SetFrequency(mDcFrequency > 0 ? mDcFrequency : 30, state.sampleRate);
  }
  FadeOverSwitches(span);
  RenderTails(outputs, first, frames);
  return true;
}

// Held notes go on without a click when what makes their sound is switched.
void Voice::FadeOverSwitches(const VoiceSpan& span) {
  const VoiceSwitches::Changes changes = mSwitches.Follow(state, span);
  if (changes.filter) mFilter.ChangeKind();
  const bool jumps = std::exchange(mJumps, false) || span.blendJumps || changes.any;
  if (!jumps || !mHasSounded) return;
  mFilter.TakeOtherSound();
  mInputs.TakeOtherSound(mExtras.spectral[index]);
  Declick(span.ownLane, mOutputEnd, mSends.ends);
  mRiseLeft = mRiseLength = mDeclick.length;
}

void Voice::FindSends(VoiceSpan& span) {
  span.ownLane = IsKey(laneKey) ? laneKey : IsKey(currentKey) ? currentKey : -1;
  span.taps = false;
  for (const StereoLane& tap : state.taps) span.taps |= tap.left != nullptr;
  span.sends = span.taps;
  for (const auto& bank : state.sends)
    for (const LaneBus* bus : bank) span.sends |= bus != nullptr;
}

void Voice::PrepareVocoder(const VoiceSpan& span) {
  CarrierBandBank& carrier = mExtras.carriers[index];
  const int bands = state.params.Whole(kSlotVocBands);
  if (!mCarrierReady) carrier.Init();
  if (!mCarrierReady || bands != mCarrierBands) carrier.SetBandCount(bands);
  mJumps |= mCarrierReady && bands != mCarrierBands;
  mCarrierReady = true;
  mCarrierBands = bands;
  const double track = state.params[kSlotVocTrack];
  mJumps |= carrier.Rescale(track > 0.001 ? FastExp2((span.keyPitch - 60) * track / 12) : 1,
                            state.sampleRate);
}

void Voice::RenderSound(const VoiceSpan& span, VoiceFrames& frames, int count) {
  RunLevels(span, frames, count);
  RunPitch(span, frames);
  mWaves.RunControls(state, span, frames);
  mFilter.RunControls(state.params, state.lanes, span, frames);
  mInputs.Read(state, span, frames);
  frames.stereo = mStereo |= span.unison > 1 || span.hasInputs || span.waveform == kWaveSample;
  if (span.waveform == kWaveSample && mSample.IsPlayable())
    mSample.Render(state, mWaves, span, frames);
  else
    mWaves.Render(state, span, frames);
  mInputs.Apply(state, span, frames, mExtras.spectral[index]);
  if (span.filterType != kFilterOff) mFilter.LeadIn(frames);
}

}  // namespace zarvine
