// From a parameter's new value to what sounds.
#include <algorithm>
#include <cmath>

#include "dsp/SampleLoop.h"
#include "dsp/voice/Voice.h"
#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "plugin/HeldKeys.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

// `last` counts too.
bool IsBetween(int param, int first, int last) { return param >= first && param <= last; }

// Where the table says how much of each oscillator enters the nodes from `node` on.
struct RoutingRange {
  FxNodeId node;
  int nodes;
};
constexpr RoutingRange kRoutingRanges[] = {{0, 10}, {10, 8}, {18, 70}};

}  // namespace

void Zarvine::OnParamChange(int param) {
  if (!GetParam(param) || ApplyBesideEngines(param)) return;
  if (engineMutex.IsMine()) {
    ApplyParam(param);
  } else {
    changedParams.Mark(param);
  }
}

void Zarvine::ApplyChangedParams() {
  changedParams.TakeAll([this](int param) {
    lanesAreDue |= heldParams[size_t(param)] && param != touchedParam;
    ApplyParam(param);
  });
  for (int o = 0; lostNotes && !bulkUpdateActive && o < kOscillators; ++o) {
    if (lostNotes >> o & 1) RetriggerHeldNotes(o);
    lostNotes &= ~(1 << o);
  }
}

// What needs no lock; false for other parameters.
bool Zarvine::ApplyBesideEngines(int param) {
  const double value = ParamValue(param);
  for (const RoutingRange& range : kRoutingRanges) {
    const int sends = param - ParamIndex::RoutingMatrixParam(range.node, 0);
    if (IsBetween(sends, 0, range.nodes * kOscillators - 1)) {
      pedals.SetSend(range.node + sends / kOscillators, sends % kOscillators, value);
      return true;
    }
    const int sum = param - ParamIndex::RoutingSumParam(range.node);
    if (range.node >= 10 && IsBetween(sum, 0, range.nodes - 1)) {
      pedals.SetSum(range.node + sum, value >= 0.5);
      return true;
    }
  }
  if (ParamIndex::FxNodeOfParam(param) >= 0) {
    pedals.MarkTailsChanged();
    return true;
  }
  if (param == kParamTune) {
    ApplyGlobalTuning();
    return true;
  }
  if (IsBetween(param, ParamIndex::PerOscSpectralBlend(0),
                ParamIndex::PerOscSpectralBlend(kOscillators - 1))) {
    requests.Ask(kRedrawBlendKnobs);
    return true;
  }
  return false;
}

void Zarvine::ApplyParam(int param) {
  const double value = ParamValue(param);
  const int random = param - ParamIndex::PerOscArpRandom(0, 0);
  if (param < kOscillators * kBlockSlots) {
    ApplyOscillatorParam(param / kBlockSlots, param % kBlockSlots, value);
  } else if (param == kParamPolyphony) {
    ApplyPolyphony(value);
  } else if (param == kParamPitchBendRange || param == kParamModWheelRatio) {
    for (ZarvineDSP& engine : engines) engine.SetParam(param, value);
  } else if (IsBetween(random, 0, 4 * kOscillators - 1)) {
    Arpeggiator& arpeggiator = engines[size_t(random / 4)].arpeggiator;
    double* const amounts[] = {&arpeggiator.speedRandom, &arpeggiator.noteRandom,
                               &arpeggiator.lengthRandom, &arpeggiator.velocityRandom};
    *amounts[random % 4] = value;
  }
  // Each block reads the others by itself.
}

void Zarvine::ApplyOscillatorParam(int o, int slot, double value) {
  if (slot == kSlotArpOn) return SwitchArpeggiator(o);
  ZarvineDSP& engine = engines[size_t(o)];
  const bool before = engine.params.IsOn(slot);
  engine.SetParam(slot, value);
  if (slot == kSlotSolo) SyncTrackSoloFromParam(o);
  if (slot == kSlotSampleLoop) requests.Ask(kRedrawLoopMarkers);

  // What sounds was started under other rules; the held keys play again under the new ones.
  const bool ends = slot == kSlotOscOn || (slot == kSlotLegato && heldKeys.Any());
  if (!ends || before == engine.params.IsOn(slot)) return;
  engine.CutAllNotes();
  if (bulkUpdateActive) {
    lostNotes |= 1 << o;
  } else if (engine.params.IsOn(kSlotOscOn)) {
    RetriggerHeldNotes(o);
  }
}

void Zarvine::ApplyPolyphony(double value) {
  const int count = std::clamp(int(std::lround(value)), 1, kVoices);
  for (ZarvineDSP& engine : engines) engine.SetParam(kParamPolyphony, count);
  if (bulkUpdateActive || count == 1) return;
  // Notes that found no voice get one now.
  for (int o = 0; o < kOscillators; ++o) {
    const ZarvineDSP& engine = engines[size_t(o)];
    if (engine.params.IsOn(kSlotLegato) || engine.arp.on) continue;  // they don't play all at once
    int free = count;
    for (const Voice& voice : engine.ActiveVoices()) free -= voice.IsSounding();
    for (int note = 0; note < kKeys && free > 0; ++note) {
      if (!heldKeys.IsSounding(o, note) || engine.IsVoiceSoundingForKey(note)) continue;
      heldKeys.StartAgain(o, note);
      --free;
    }
  }
}

}  // namespace zarvine
