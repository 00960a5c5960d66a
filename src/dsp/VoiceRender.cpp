// One voice through one span: what holds for all of it, then stretch by stretch through the stages.
#include <algorithm>
#include <cmath>

#include "dsp/AWTables.h"
#include "dsp/DspTables.h"
#include "dsp/Voice.h"
#include "dsp/VoiceExtras.h"
#include "dsp/VoiceSpan.h"

namespace zarvine {

void Voice::ProcessSamplesAccumulating(double** inputs, double** outputs, int, int, int startIndex,
                                       int frameCount) {
  state.renderedVoices[size_t(index)] = 1;
  if (!mTables) mTables = &AWTables::Instance();
  RenderTails(outputs, startIndex, frameCount);
  if (closingFadeCount == -1) return;

  VoiceSpan span;
  span.first = startIndex;
  span.frames = frameCount;
  span.sustain = inputs[1];
  UpdatePitch(span);
  if (!GetBusy() && amplitudeLevel < 1e-5) {
    gainEnvelope.Reset();
    filterEnvelope.Reset();
    return;
  }
  Prepare(span);
  VoiceFrames frames;
  const int end = startIndex + frameCount;
  for (frames.first = startIndex; frames.first < end; frames.first += kFramesAtOnce) {
    RenderFrames(span, frames, std::min(kFramesAtOnce, end - frames.first), outputs);
    if (frames.ends) break;
  }
}

void Voice::Prepare(VoiceSpan& span) {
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

void Voice::RenderFrames(const VoiceSpan& span, VoiceFrames& frames, int count, double** outputs) {
  RunLevels(span, frames, count);
  RunPitch(span, frames);
  RunPhaseControls(span, frames);
  RunFilterControls(span, frames);
  ReadInputs(span, frames);
  if (span.waveform == kWaveSample && HasSample())
    RenderSample(span, frames);
  else
    RenderOscillator(span, frames);
  ApplyInputs(span, frames);
  RunFilter(span, frames);
  RunOutput(span, frames, outputs);
  if (frames.count < count) mOutputEnd.Add(0, 0);  // silent since
  if (frames.ends) FinishNote();
}

void Voice::RunPhaseControls(const VoiceSpan& span, VoiceFrames& frames) {
  const VoiceModulation& sum = span.modulation;
  const double target = sum[kSlotPhase];
  const double* phase = state.lanes.phase + frames.first;
  for (int i = 0; i < frames.count; ++i) {
    mSmoothedPhaseOffset += (target - mSmoothedPhaseOffset) * 0.001;
    if (std::abs(mSmoothedPhaseOffset - target) < 1e-6) mSmoothedPhaseOffset = target;
    frames.phaseOffset[i] = phase[i] + mSmoothedPhaseOffset;
  }

  const double* width = state.lanes.pulseWidth + frames.first;
  Frames offset;
  if (sum.Moves(kSlotPulseWidth))
    sum.Evaluate(kSlotPulseWidth, frames.first, frames.count, offset);
  else
    std::fill_n(offset, frames.count, sum.Worth(kSlotPulseWidth));
  for (int i = 0; i < frames.count; ++i) {
    const double base = std::clamp(0.98 * width[i] + 0.01 + mPulseWidthOffset, 0.01, 0.99);
    frames.pulseWidth[i] = std::clamp(base + 0.49 * offset[i], 0.01, 0.99);
  }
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
