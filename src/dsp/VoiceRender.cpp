// What a voice works out once for the time between two events, and the order of its stages.
#include <algorithm>
#include <cmath>

#include "dsp/AWTables.h"
#include "dsp/DspTables.h"
#include "dsp/Voice.h"
#include "dsp/VoiceExtras.h"
#include "dsp/VoiceGroup.h"
#include "dsp/VoiceSpan.h"

namespace zarvine {

void Voice::ProcessSamplesAccumulating(double** inputs, double** outputs, int, int, int startIndex,
                                       int frameCount) {
  VoiceGroup alone(inputs, outputs, startIndex, frameCount);
  alone.Add(*this);
  alone.Finish();
}

bool Voice::BeginSpan(VoiceSpan& span, double** inputs, double** outputs, int first, int frames) {
  state.renderedVoices[size_t(index)] = 1;
  if (!mTables) mTables = &AWTables::Instance();
  RenderTails(outputs, first, frames);
  if (closingFadeCount == -1) return false;

  span.first = first;
  span.frames = frames;
  span.sustain = inputs[1];
  UpdatePitch(span);
  if (!GetBusy() && amplitudeLevel < 1e-5) {
    gainEnvelope.Reset();
    filterEnvelope.Reset();
    return false;
  }

  const BlockValues& params = state.params;
  span.waveform = params.Whole(kSlotWaveform);
  span.filterType = params.Whole(kSlotFilterType);
  span.filterStyle = params.Whole(kSlotFilterStyle);
  PrepareSends(span);
  span.sourceLane = SelectSourceLane();
  SumModulation(span);
  PrepareInputs(span);
  PrepareUnison(span);
  SetEnvelopeTimes(span);
  if (params.IsOn(kSlotFxOn)) {
    mDistortion.Update(state, span.modulation);
    mCrusher.Update(state, span.modulation, state.sampleRate);
  }
  if (span.waveform == kWaveSample) RefreshSample();
  span.vocoder = params.IsOn(kSlotVocoder) && state.sidechainLeft && state.sidechainRight;
  if (span.vocoder) PrepareVocoder(span);
  if (mDcFrequency != state.dcBlockerFrequency) {
    mDcFrequency = state.dcBlockerFrequency;
    for (DcBlocker& blocker : mDcBlockers)
      blocker.SetFrequency(mDcFrequency > 0 ? mDcFrequency : 30, state.sampleRate);
  }
  return true;
}

void Voice::PrepareVocoder(const VoiceSpan& span) {
  CarrierBandBank& carrier = mExtras.carrier;
  const int bands = state.params.Whole(kSlotVocBands);
  if (!mCarrierReady) carrier.Init();
  if (!mCarrierReady || bands != mCarrierBands) carrier.SetBandCount(bands);
  mCarrierReady = true;
  mCarrierBands = bands;
  const double track = state.params[kSlotVocTrack];
  carrier.Rescale(track > 0.001 ? FastExp2((span.keyPitch - 60) * track / 12) : 1,
                  state.sampleRate);
}

void Voice::RenderSound(const VoiceSpan& span, VoiceFrames& frames, int count) {
  RunLevels(span, frames, count);
  RunPitch(span, frames);
  RunPhase(span, frames);
  RunFilterControls(span, frames);
  ReadInputs(span, frames);
  const bool plain = span.unison == 1 && !span.hasFm && !span.hasAm && span.blends == 0 &&
                     !state.sidechainLeft && span.waveform != kWaveSample;
  frames.stereo = mStereo |= !plain;
  if (span.waveform == kWaveSample && HasSample())
    RenderSample(span, frames);
  else
    RenderOscillator(span, frames);
  ApplyInputs(span, frames);
}

void Voice::FinishNote() {
  ReleaseKey();
  gainEnvelope.Reset();
  filterEnvelope.Reset();
  key = lastKey = currentKey = laneKey = pitchClass = -1;
  amplitudeLevel = 0;
  noteReleased = true;
  closingFadeCount = -1;
  mSilenceCount = 0;
  for (DcBlocker& blocker : mDcBlockers) blocker.Clear();
}

}  // namespace zarvine
