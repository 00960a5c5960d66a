// Where a voice starts to read its sample.
#include <algorithm>
#include <cmath>

#include "dsp/SampleLoop.h"
#include "dsp/Xorshift.h"
#include "dsp/voice/VoiceSample.h"

namespace zarvine {

namespace {

// In frames, for a note that doesn't start in the loop.
double StartPosition(const SlotValues& params, double phase, double last) {
  // Backwards from its first frame a sample would be over at once.
  const bool fromEnd =
      phase <= 0 && params.IsOn(kSlotSampleReverse) && params.Whole(kSlotSampleLoop) == 0;
  return fromEnd ? last : std::clamp(phase, 0.0, 0.999) * last;
}

}  // namespace

void VoiceSample::Take(OscillatorState& state) {
  mSample = state.sample.Current();
  mGeneration = state.sample.Generation();
  mBaseFrequency = BaseNoteHz(state.params[kSlotSampleBaseNote]);
  state.sampleVoice = mVoice;
}

// A loop over the whole sample has one frame more than there are steps between its frames: the one
// from the last to the first.
VoiceSample::Ends VoiceSample::LoopEnds(const SlotValues& params, double from, double to) const {
  const double last = mSample ? std::max(0, mSample->Frames() - 1) : 0;
  if (from > to) std::swap(from, to);
  from = std::max(0.0, from);
  to = std::min(1.0, to);
  if (from >= to) to = std::min(1.0, from + 1e-4);
  const bool whole = from == 0 && to == 1 && !params.IsOn(kSlotPingPong);
  return {from * last, whole ? last + 1 : to * last};
}

void VoiceSample::Place(const OscillatorState& state, int index, double position, double start,
                        double end) {
  SampleHead& head = mHeads[index];
  const double last = mSample ? std::max(0, mSample->Frames() - 1) : 0;
  const Ends loop = LoopEnds(state.params, start, end);
  head = {};
  head.position = position;
  head.direction = state.params.IsOn(kSlotSampleReverse) ? -1 : 1;
  head.gain = 1;
  head.loopStart = loop.start;
  head.loopEnd = loop.end;
  head.inLoop = last > 0 && position >= loop.start && position < loop.end;
  head.pulseWidth = head.softness = -1;
  head.stretch.stagger = head.partnerStretch.stagger = std::fmod(0.61803398875 * index, 1);
}

void VoiceSample::StartNote(OscillatorState& state, const Start& note) {
  Take(state);
  const SlotValues& params = state.params;
  double start = note.loopStart, end = note.loopEnd;
  state.AdvanceSampleWavePhase(start, end, -1);

  const int frames = mSample ? mSample->Frames() : 0;
  const double last = std::max(0, frames - 1), lastStart = std::max(0, frames - 2);
  const bool startsInLoop = params.Whole(kSlotSampleLoop) == 2;
  double position = StartPosition(params, startsInLoop ? start : note.phase, last);
  if (mSample && params.IsOn(kSlotPingPong)) {  // each of four notes 5 ms later
    const double later = state.notes.pingPongNotes++ % 4 * 0.005 * mSample->sampleRate;
    position =
        position < last ? std::min(lastStart, position + later) : std::max(0.0, last - later);
  }

  const double spread = params.IsOn(kSlotRetrigger) ? 0 : params[kSlotStartRandom];
  for (int head = 0; head < kMaxUnison; ++head) {
    double headPosition = position;
    if (spread > 0 && frames > 0) {
      state.sampleRandom = Xorshift(state.sampleRandom);
      const double random = (state.sampleRandom >> 17) / 32767.0;
      headPosition = startsInLoop
                         ? (std::max(0.0, end - start) * random * spread * 0.99 + start) * last
                         : spread * 0.5 * (2 * random - 1) * last + position;
      headPosition = std::clamp(headPosition, 0.0, lastStart);
    }
    Place(state, head, headPosition, start, end);
  }
}

void VoiceSample::Refresh(OscillatorState& state) {
  if (mGeneration == state.sample.Generation()) return;
  Take(state);
  const SlotValues& params = state.params;
  double start = params[kSlotLoopShift] + params[kSlotLoopStart];
  double end = params[kSlotLoopShift] + params[kSlotLoopEnd];
  state.AdvanceSampleWavePhase(start, end, -1);
  const double phase = params.Whole(kSlotSampleLoop) == 2 ? start : params[kSlotPhase];
  const double last = mSample ? std::max(0, mSample->Frames() - 1) : 0;
  for (int head = 0; head < kMaxUnison; ++head)
    Place(state, head, StartPosition(params, phase, last), start, end);
}

}  // namespace zarvine
