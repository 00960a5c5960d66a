// The modulation of a voice for one span: all sources, with the voice's own copies of the LFOs.
#include <algorithm>
#include <array>
#include <cmath>

#include "dsp/voice/Voice.h"
#include "dsp/voice/VoiceExtras.h"
#include "dsp/voice/VoiceSpan.h"

namespace zarvine {

namespace {

constexpr double kEnvelopeThreshold = 1e-4;  // less envelope amount is none

bool RunsPerNote(const LfoGenerator& lfo) { return lfo.retrigMode > kLfoRetrigOff || lfo.hold; }

bool MovesMacro(const OscillatorState& state, int lfo) {
  for (const auto& links : state.modulation.macroLinks)
    if (links[lfo].source == state.index && std::abs(links[lfo].depth) > 1e-15) return true;
  return false;
}

// Part of the LFO that the envelope lets through.
double EnvelopeFactor(const LfoGenerator& lfo, double envelope) {
  return lfo.envAmount * envelope + 1 - lfo.envAmount;
}

}  // namespace

bool OscillatorState::DiffersByNote(int l) const {
  return RunsPerNote(lfos[l]) || params[LfoSlot(l, kLfoEnvAmount)] > kEnvelopeThreshold;
}

double Voice::GetModulatedValue(int slot, double base) const {
  const Modulation& modulation = state.modulation;
  double value = base + modulation.Offset(slot) - modulation.lfoSum[slot];
  for (int l = 0; l < kLfos; ++l)
    if (state.lfoUsedInside[l]) value += LfoAtStart(l) * modulation.depths.own[kOwnLfo + l][slot];
  return value;
}

// An LFO that all notes share has played its whole block already.
double Voice::LfoAtStart(int l) const {
  const LfoGenerator& lfo = lfos[l];
  if (RunsPerNote(lfo)) return lfo.output;
  return state.lanes.lfo[l][state.modulation.now] * EnvelopeFactor(lfo, 0);
}

void Voice::SumModulation(VoiceSpan& span) {
  SumSharedSources(span);
  RunLfos(span);
  AddNoteLfos(span);
  if (state.arp.on)
    for (int i = 0; i < 4; ++i)
      if (std::abs(state.arp.outputs[i]) > 1e-4)
        span.modulation.AddOwn(kOwnArpLength + i, state.arp.outputs[i]);
  span.modulation.AddShared(kSharedFlipFlop, span.note.flipFlop);
  HoldSteps(span);
}

void Voice::PlayLfosAhead(int first, int frames) {
  VoiceSpan span;
  span.first = first;
  span.frames = frames;
  SumSharedSources(span);
  const auto now = std::to_array(lfos);
  RunLfos(span);
  std::copy(now.begin(), now.end(), lfos);
  // The last fade is longer than the steps in which oscillators play that need this.
  if (closingFadeCount > 0 && closingFadeCount < frames)
    EndNoteLfos(first + closingFadeCount, first + frames);
}

// Adds up all sources but LFOs and arpeggiators.
void Voice::SumSharedSources(VoiceSpan& span) {
  const Modulation& sources = state.modulation;
  span.holdsSteps = mHasSteps && !(state.stepsDue && span.first == 0);
  span.note = {mVelocity.value, inputs[iplug::kVoicePressure].FirstValue(), mKeytrack, mFlipFlop};
  VoiceModulation& sum = span.modulation;
  sum.Begin(state, span.first);
  sum[kSlotResonance] = state.masterResonance;
  sum[kSlotCutoff] = state.masterCutoff;
  const auto addInput = [&](int source, int input) {
    sum.AddInput(source, inputs[input], span.first);
  };
  addInput(VoiceModulation::kTimbre, iplug::kVoiceTimbre);
  for (int m = 0; m < kMacros; ++m)
    if (state.lanes.macro[m]) sum.AddMacro(m);
  addInput(kSharedPitchBend, iplug::kVoicePitchBend);
  sum.AddControl(kSharedPitchBend, state.lanes.pitchBend, 1, span.first, span.frames);
  sum.AddControl(kSharedModWheel, state.lanes.modWheel, sources.modWheelRatio, span.first,
                 span.frames);
  sum.AddFollower(kSharedVelocity, mVelocity.value, mVelocityTarget, kVelocityFollow, span.first);
  addInput(kSharedAftertouch, iplug::kVoicePressure);
  sum.AddShared(kSharedKeytrack, span.note.keytrack);
  sum.AddControl(kSharedBreath, state.lanes.breath, 1, span.first, span.frames);
  for (int k = 0; k < kOscillators; ++k) {
    if (!(sources.routes.linkedOscs >> k & 1)) continue;
    const LaneBus* bus = state.oscSources[k];
    const bool shared = state.others && state.others[k]->IsArpIndependentOf(state);
    const int lane = shared ? kSharedLane : span.sourceLane;
    sum.AddOsc(k, bus && lane >= 0 ? bus->Read(lane) : nullptr);
  }
}

// Plays the note's own LFOs. The ones that all notes share are known already, and move these.
void Voice::RunLfos(VoiceSpan& span) {
  const double* lanes[kLfos] = {};  // null: the LFO rests
  const auto run = [&](int l) {
    mLfoValues[l] = 0;
    LfoGenerator& lfo = lfos[l];
    if (!state.lfoUsedInside[l] && !(state.DiffersByNote(l) && MovesMacro(state, l))) {
      lfo.output = lfo.gainLag = 0;
      return;
    }
    lfo.mirror = state.lfos[l].mirror;
    lfo.perNoteRandom = state.lfos[l].perNoteRandom;
    if (!RunsPerNote(lfo)) lfo.gainLag = 0;  // the engine's glides
    lanes[l] = RunsPerNote(lfo) ? RunOwnLfo(l, span) : FollowSharedLfo(l, span);
  };
  for (int l = 0; l < kLfos; ++l) {
    mLfoValues[l] = lfos[l].output;
    if (!RunsPerNote(lfos[l])) run(l);
  }
  for (int l : state.modulation.routes.lfoOrder)
    if (RunsPerNote(lfos[l])) run(l);
  // Not before, or an LFO would move the ones after it twice.
  for (int l = 0; l < kLfos; ++l)
    if (lanes[l]) span.modulation.AddLfo(l, lanes[l]);
}

// Stepped parameters take new values when they are due, not whenever a span begins.
void Voice::HoldSteps(VoiceSpan& span) {
  for (int slot : state.modulation.routes.stepped) {
    double& held = mExtras.steps[index][slot];
    double& now = span.modulation[slot];
    (span.holdsSteps ? now : held) = span.holdsSteps ? held : now;
  }
  mHasSteps = true;
}

// An LFO that each note starts anew.
const double* Voice::RunOwnLfo(int l, const VoiceSpan& span) {
  LfoGenerator& lfo = lfos[l];
  const auto& depths = state.modulation.depths.own;
  const VoiceModulation& sum = span.modulation;
  const int startPhase = kSlotLfoStartPhase + l;
  const auto offset = [&](int slot, unsigned followed) {
    double value = sum[slot];
    for (int k = 0; k < kLfos; ++k)
      if (k != l && !(followed >> k & 1) && std::abs(mLfoValues[k]) > 1e-5)
        value += depths[k][slot] * mLfoValues[k];
    return value;
  };
  const unsigned phaseSourceBits = state.modulation.routes.phaseSources[l];
  if (!span.holdsSteps) {
    // A new note begins with the gain as it is.
    lfo.SetModulation(mHasSteps && state.modulation.IsTurned(LfoSlot(l, kLfoGain)),
                      [&](LfoField field) { return offset(LfoSlot(l, field), 0); });
    lfo.startPhaseMod = offset(startPhase, phaseSourceBits);
  }
  const double startPhaseMod = lfo.startPhaseMod;
  lfo.swing = state.swing;
  lfo.UpdateRate(state.tempo);

  struct {
    const double* lane;
    double depth;
  } phaseSources[kLfos];
  int phaseSourceCount = 0;
  for (int k = 0; k < kLfos; ++k)
    if (phaseSourceBits >> k & 1)
      phaseSources[phaseSourceCount++] = {RunsPerNote(lfos[k]) ? mLfoLanes[k] : state.lanes.lfo[k],
                                          depths[k][startPhase]};

  double* lane = mLfoLanes[l];
  const double* custom = state.lfoShapes[l].AudioTable();
  if (phaseSourceCount == 0) {
    lfo.Render(state.sampleRate, custom, lane + span.first, span.frames);
  } else {
    for (int t = span.first; t < span.first + span.frames; ++t) {
      lfo.startPhaseMod = startPhaseMod;
      for (int k = 0; k < phaseSourceCount; ++k)
        lfo.startPhaseMod += phaseSources[k].depth * phaseSources[k].lane[t];
      lane[t] = lfo.Tick(state.sampleRate, custom, true);
    }
  }
  lfo.startPhaseMod = startPhaseMod;
  mLfoValues[l] = lane[span.first];
  state.PublishLfoDisplay(l, index, lfo, false);
  return lane;
}

// The engine's LFO, which each note may fade with an envelope of its own.
const double* Voice::FollowSharedLfo(int l, const VoiceSpan& span) {
  LfoGenerator& lfo = lfos[l];
  const int end = span.first + span.frames;
  const double* shared = state.lanes.lfo[l];
  const bool fades = lfo.envAmount > kEnvelopeThreshold;
  double* own = mLfoLanes[l];
  Frames sustain, envelope;
  std::fill_n(sustain, kFramesAtOnce, lfo.sustain);
  for (int t = span.first; t < end; t += kFramesAtOnce) {
    const int count = std::min(kFramesAtOnce, end - t);
    lfo.envelope.Render(sustain, envelope, count);
    if (fades)
      for (int i = 0; i < count; ++i) own[t + i] = shared[t + i] * EnvelopeFactor(lfo, envelope[i]);
  }
  const double* lane = fades ? own : shared;
  mLfoValues[l] = lane[span.first];
  lfo.output = mLfoValues[l];
  lfo.phase = state.lfos[l].phase;
  lfo.randomCounter = state.lfos[l].randomCounter;
  return lane;
}

// LFOs that move a macro and run differently for each note.
void Voice::AddNoteLfos(VoiceSpan& span) {
  if (!state.others) return;
  for (int m = 0; m < kMacros; ++m) {
    if (state.modulation.routes.shared[kSharedMacro + m].count == 0) continue;
    for (int l = 0; l < kMacroLinks; ++l) {
      const MacroLink& link = state.modulation.macroLinks[m][l];
      if (!(std::abs(link.depth) > 1e-15) || !IsOscillator(link.source)) continue;
      const OscillatorState& source = *state.others[link.source];
      const Voice* voice = &source == &state ? this : mLfoPartners[link.source];
      if (!voice || !source.DiffersByNote(l)) continue;
      const double* const own = voice->mLfoLanes[l];
      const double* const shared = source.lanes.lfo[l];
      const LfoGenerator& lfo = source.lfos[l];
      const bool isHeldRandom = lfo.hold && lfo.retrigMode == kLfoRetrigOff &&
                                (LfoShapeIsRandom(lfo.shape) || lfo.perNoteRandom);
      span.modulation.AddNoteLfo(m, own, shared, link.depth, isHeldRandom);
    }
  }
}

// From its last frame on, others hear the LFOs that all notes share.
void Voice::EndNoteLfos(int first, int last) {
  for (int l = 0; l < kLfos; ++l)
    if (state.lfoLinkedOutside[l])
      std::copy(state.lanes.lfo[l] + first, state.lanes.lfo[l] + last, mLfoLanes[l] + first);
}

}  // namespace zarvine
