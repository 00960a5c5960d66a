// What each parameter does in an engine.
#include <algorithm>
#include <cmath>

#include "dsp/voice/VoiceSet.h"
#include "engine/MidiControllers.h"
#include "engine/ParamIndex.h"
#include "engine/SlotStorage.h"
#include "engine/ZarvineDSP.h"

namespace zarvine {
namespace {

// `value` as it is stored.
void ApplyLfoParam(LfoGenerator& lfo, int field, double value, bool ofVoice) {
  switch (field) {
    case kLfoRate:
      lfo.rate = value;
      break;
    case kLfoGain:
      lfo.TurnGain(value);
      break;
    case kLfoSync:
      lfo.sync = value > 0.5;
      lfo.RestartCycle();
      break;
    case kLfoRetrigger:
      lfo.retrigMode = int(value);
      lfo.RestartCycle();
      break;
    case kLfoWave:
      lfo.shape = int(value);
      lfo.RestartCycle();
      break;
    case kLfoEnvAmount:
      if (ofVoice) lfo.envAmount = value;
      break;
    case kLfoAttack:
      lfo.attackMs = value;
      lfo.SetSampleRate(lfo.sampleRate);
      break;
    case kLfoDecay:
      lfo.decayMs = value;
      lfo.SetSampleRate(lfo.sampleRate);
      break;
    case kLfoSustain:
      lfo.sustain = value;
      break;
    case kLfoRelease:
      lfo.releaseMs = value;
      lfo.SetSampleRate(lfo.sampleRate);
      break;
  }
}

}  // namespace

void ZarvineDSP::SetParam(int parameter, double value) {
  if (!std::isfinite(value)) return;
  switch (parameter) {
    case kParamMasterCutoff:
      masterCutoff = value;
      return;
    case kParamMasterResonance:
      masterResonance = value;
      return;
    case kParamPitchBendRange:
      pitchBendRange = value;
      defaultPitchBendRange = int(std::round(std::clamp(value, 0.0, 24.0)));
      if (!mpeEnabled) {
        for (MidiChannelState& c : channels) c.pitchBendRange = uint8_t(defaultPitchBendRange);
      }
      return;
    case kParamModWheelRatio:
      modulation.modWheelRatio = value;
      return;
    case kParamPolyphony:
      SetPolyphony(int(std::round(std::clamp(value, 1.0, double(kVoices)))));
      return;
    case kParamTune:
      tuning = value;
      return;
  }
  if (parameter >= kParamMacro && parameter < kParamMacro + kMacros) {
    modulation.macro[parameter - kParamMacro] = value;
    RefreshLoop();
    return;
  }
  if (parameter < 0 || parameter >= kBlockSlots) return;

  const int slot = parameter;
  params[slot] = StoredSlotValue(slot, value);
  if (slot >= kSlotLfo && slot < kSlotArpOn) SetLfoParam(slot, params[slot]);
  if (slot >= kSlotArpOn && slot < kSlotFxOn) SetArpParam(slot, params[slot]);
  if (slot >= kSlotLfoStartPhase && slot < kSlotLfoHold + kLfos) SetLfoParam(slot, params[slot]);
  switch (slot) {
    case kSlotLegato:
      UpdatePolyMode();
      break;
    case kSlotVocBands:
      mVocoder.SetBandCount(params.Whole(slot));
      break;
    case kSlotSmartGlide:
      if (params.IsOn(slot)) break;
      mChordGlide.Clear();
      notes.glideFrom.fill(-1);
      break;
    case kSlotPingPong:
      if (!params.IsOn(slot)) notes.pingPongNotes = 0;
      break;
    case kSlotLoopStart:
    case kSlotLoopEnd:
    case kSlotLoopShift:
      RefreshLoop();
      break;
  }
}

void ZarvineDSP::SetLfoParam(int slot, double value) {
  const auto forAll = [&](int l, auto&& apply) {
    apply(lfos[l], false);
    for (Voice& voice : *mVoices) apply(voice.lfos[l], true);
  };
  if (slot >= kSlotLfoHold) {
    const int l = slot - kSlotLfoHold;
    forAll(l, [&](LfoGenerator& lfo, bool) {
      lfo.hold = value > 0.5;
      lfo.RestartCycle();
    });
    lfoDisplay[l].Clear();
  } else if (slot >= kSlotLfoStartPhase) {
    forAll(slot - kSlotLfoStartPhase, [&](LfoGenerator& lfo, bool) { lfo.startPhase = value; });
  } else {
    const int l = (slot - kSlotLfo) / kLfoFields, field = (slot - kSlotLfo) % kLfoFields;
    forAll(l, [&](LfoGenerator& lfo, bool ofVoice) { ApplyLfoParam(lfo, field, value, ofVoice); });
    if (field == kLfoRetrigger || field == kLfoWave) lfoDisplay[l].Clear();
  }
}

void ZarvineDSP::SetArpParam(int slot, double value) {
  ArpSettings& settings = arpeggiator.settings;
  switch (slot) {
    case kSlotArpOn: {
      const bool turnsOn = value > 0.5 && !arp.on;
      arpeggiator.SetEnabled(value > 0.5);
      // From here on only the arpeggiator plays: what sounds now, or waits for its frame, would
      // never get its note-off.
      if (turnsOn) {
        QueueMidiMessage(iplug::IMidiMsg::Make(iplug::IMidiMsg::kController, 0, kAllNotesOff, 0,
                                               queue.LastOffset()));
      }
      UpdatePolyMode();
      return;
    }
    case kSlotArpRate:
      settings.rate = value;
      return;
    case kSlotArpSync:
      if (settings.sync == (value > 0.5)) return;
      settings.sync = value > 0.5;
      arpeggiator.RestartTiming();
      return;
    case kSlotArpRetrigger:
      arpeggiator.SetClockMode(std::clamp(int(value), 0, 2));
      return;
    case kSlotArpSteps:
      settings.steps = int(value);
      return;
    case kSlotArpSwing:
      settings.swing = value;
      return;
    case kSlotArpType:
      settings.type = int(value);
      UpdatePolyMode();
      return;
    case kSlotArpKeyStep:
      arpeggiator.SetKeyStep(value > 0.5);
      return;
  }
  const int step = (slot - kSlotStepGate) % kArpSteps;
  if (slot < kSlotStepPitch) {
    settings.stepGate[step] = value;
  } else if (slot < kSlotStepVelocity) {
    settings.stepPitch[step] = int(value);
  } else if (slot < kSlotStepJoint) {
    settings.stepVelocity[step] = value;
  } else {
    settings.stepJoin[step] = value > 0.5;
  }
}

void ZarvineDSP::UpdatePolyMode() {
  const bool chords = arp.on && arpeggiator.settings.type == kArpPoly;
  legatoAllocator = params.IsOn(kSlotLegato) && !chords;
  allocator.polyMode = legatoAllocator ? PolyMode::Legato : PolyMode::Poly;
}

void ZarvineDSP::SetPolyphony(int count) {
  const int before = activeVoices;
  allocator.SetActiveVoiceCount(count);
  activeVoices = allocator.ActiveVoices();
  for (int i = std::min(before, activeVoices); i < std::max(before, activeVoices); ++i) {
    if ((*mVoices)[i].GetBusy()) (*mVoices)[i].LeaveSoundTo((*mVoices)[0]);
    (*mVoices)[i].HardReset();
  }
}

void ZarvineDSP::RefreshLoop() {
  RefreshModulationSums();
  UpdateSampleLoopWindow();
}

}  // namespace zarvine
