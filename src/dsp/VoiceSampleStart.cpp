// Where a voice starts to read its oscillator's sample.
#include <algorithm>
#include <cmath>

#include "dsp/KeyPitch.h"
#include "dsp/SampleLoop.h"
#include "dsp/Voice.h"
#include "dsp/VoiceExtras.h"
#include "dsp/Xorshift.h"

namespace zarvine {

void Voice::TakeSample() {
  mSample = state.sample.Current();
  mSampleGeneration = state.sample.Generation();
  mSampleBaseFrequency =
      SemitonesToHz(state, std::clamp(state.params[kSlotSampleBaseNote], 0.0, 127.0));
  state.sampleVoice = index;
}

void Voice::PlaceSampleHead(SampleHead& head, double position, double start, double end) {
  const double last = mSample ? std::max(0, mSample->Frames() - 1) : 0;
  head = {};
  head.position = position;
  head.direction = state.params.IsOn(kSlotSampleReverse) ? -1 : 1;
  head.gain = 1;
  head.loopStart = std::min(start, end) * last;
  head.loopEnd = std::max(start, end) * last;
  head.inLoop = last > 0 && position >= start * last && position < end * last;
  head.pulseWidth = -1;
}

void Voice::StartSample() {
  TakeSample();
  const BlockValues& params = state.params;
  const double shift = GetModulatedValue(kSlotLoopShift, params[kSlotLoopShift]);
  double start = shift + GetModulatedValue(kSlotLoopStart, params[kSlotLoopStart]);
  double end = shift + GetModulatedValue(kSlotLoopEnd, params[kSlotLoopEnd]);
  state.AdvanceSampleWavePhase(start, end, -1);

  const int frames = mSample ? mSample->Frames() : 0;
  const double last = std::max(0, frames - 1), lastStart = std::max(0, frames - 2);
  const bool startsInLoop = params.Whole(kSlotSampleLoop) == 2;
  const double phase = startsInLoop ? start : GetModulatedValue(kSlotPhase, params[kSlotPhase]);
  double position = std::clamp(phase, 0.0, 0.999) * last;
  if (mSample && params.IsOn(kSlotPingPong)) {  // each of four notes 5 ms later
    const int note = state.notes.pingPongNotes++ % 4;
    position = std::min(lastStart, position + note * 0.005 * mSample->sampleRate);
  }

  const double spread = params.IsOn(kSlotRetrigger) ? 0 : params[kSlotStartRandom];
  for (SampleHead& head : mExtras.heads) {
    double headPosition = position;
    if (spread > 0 && frames > 0) {
      state.sampleRandom = Xorshift(state.sampleRandom);
      const double random = (state.sampleRandom >> 17) / 32767.0;
      headPosition = startsInLoop
                         ? (std::max(0.0, end - start) * random * spread * 0.99 + start) * last
                         : spread * 0.5 * (2 * random - 1) * last + position;
      headPosition = std::clamp(headPosition, 0.0, lastStart);
    }
    PlaceSampleHead(head, headPosition, start, end);
  }
}

void Voice::RefreshSample() {
  if (mSampleGeneration == state.sample.Generation()) return;
  TakeSample();
  const BlockValues& params = state.params;
  double start = params[kSlotLoopShift] + params[kSlotLoopStart];
  double end = params[kSlotLoopShift] + params[kSlotLoopEnd];
  state.AdvanceSampleWavePhase(start, end, -1);
  const double phase = params.Whole(kSlotSampleLoop) == 2 ? start : params[kSlotPhase];
  const double last = mSample ? std::max(0, mSample->Frames() - 1) : 0;
  for (SampleHead& head : mExtras.heads)
    PlaceSampleHead(head, std::clamp(phase, 0.0, 0.999) * last, start, end);
}

}  // namespace zarvine
