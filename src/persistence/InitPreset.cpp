// The sound that a fresh instrument starts with.
#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "persistence/History.h"
#include "persistence/PanelState.h"
#include "plugin/BulkUpdate.h"
#include "plugin/GlobalLinks.h"
#include "plugin/HeldKeys.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/OfflineRender.h"
#include "plugin/RecordedMidi.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

namespace {

// Everything that belongs to one oscillator alone.
template <typename Use>
void ForEachParamOf(int oscillator, Use&& use) {
  for (int slot = 0; slot < kBlockSlots; ++slot) use(ParamIndex::Block(oscillator, slot));
  for (int i = 0; i < 4; ++i) use(ParamIndex::PerOscArpRandom(oscillator, i));
  use(ParamIndex::PerOscSpectralBlend(oscillator));
  use(ParamIndex::PerOscSampleResample(oscillator));
  use(ParamIndex::PerOscStepTrigger(oscillator));
  for (FxNodeId node = 0; node < kFxNodes; ++node) {
    use(ParamIndex::RoutingMatrixParam(node, oscillator));
  }
}

}  // namespace

void Zarvine::SetMacroName(int macro, const std::string& name) {
  {
    std::lock_guard lock(projectMutex);  // other threads save it
    macroNames[size_t(macro)] = name;
  }
  GetParam(kParamMacro + macro)->SetName(name);
}

void Zarvine::NameMacros() {
  for (int m = 0; m < kMacros; ++m) SetMacroName(m, "Macro " + std::to_string(m + 1));
}

void Zarvine::ResetToInitPreset() {
  offlineRender.Stop();  // it plays what is about to be replaced
  // What takes long is made beside what plays.
  FxChainChange chain = pedals.PrepareInitialFxChain();
  const auto unlinked = std::make_unique<GlobalLinks>();
  const auto atRest = std::make_unique<Modulation>();
  {
    std::lock_guard lock(engineMutex);
    const BulkUpdate bulk(bulkUpdateActive);
    PlayWaitingMidi();
    const bool isPedalDown = heldKeys.IsPedalDown();
    Panic();
    SetSequencerPlaying(false, 0);
    SetRecordTrackMask(-1);
    heldKeys.SetFocus(0xFF);
    SetOneKeyFlip(false);
    SetScale(0, 0);
    ClearChord();

    arpLink.fill(-1);
    links = *unlinked;
    for (ZarvineDSP& engine : engines) engine.modulation = *atRest;
    pedals.ExchangeFxChain(chain);
    for (int param = 0; param < kParameters; ++param) ApplyDefault(param);
    ResetRate();
    if (isPedalDown) heldKeys.SetPedal(true);

    for (int o = 0; o < kOscillators; ++o) ClearOscillatorSample(o);
  }
  const CustomShape triangle;
  for (int o = 0; o < kOscillators; ++o) {
    for (int lfo = -1; lfo < kLfos; ++lfo) SetShape(o, lfo, triangle.points, false);
    for (LfoGenerator& lfo : engines[size_t(o)].lfos) lfo.perNoteRandom = false;
  }
  const ProjectSnapshot empty;
  SubmitProject(empty, 0);
  SetTempo(empty.tempo);
  NameMacros();
  waveforms.oscillatorSpeed.fill(1.0f);
  waveforms.trackSpeed.fill(1.0f);
  pedals.SetBypassed(false);
  panels.noteHighlight.fill(false);
  panels.oscillatorVocoderPage.fill(false);
  panels.oscillatorFxPage.fill(false);
  panels.copied = {};
  panels.trackRecordArm.fill(false);
  recordedMidi.armedTracks = 0;
  ClearOscillatorFocus();

  history.Reset();
  stateModified = false;
  DirtyParametersFromUI();
  requests.Ask(kRefreshAfterLoad);
}

void Zarvine::ResetOscillatorsToDefaults(int mask) {
  const auto forEach = [&](auto&& use) {
    for (int o = 0; o < kOscillators; ++o) {
      if (mask >> o & 1) use(o);
    }
  };
  {
    std::lock_guard lock(engineMutex);
    const BulkUpdate bulk(bulkUpdateActive);
    forEach([&](int o) {
      ForEachParamOf(o, [&](int param) { ApplyDefault(param); });
      ZarvineDSP& engine = engines[size_t(o)];
      engine.modulation.pitchBend = engine.modulation.modWheel = 0.0;
      engine.ResetLfoPhases();
      engine.ResetModulationState();
    });
  }
  forEach([&](int o) {
    ForEachParamOf(o, [&](int param) {
      SendParameterValueFromDelegate(param, Params()[size_t(param)].DefaultNormalized(), true);
    });
    SyncTrackSoloFromParam(o);
  });
  DirtyParametersFromUI();
  MarkGlobalLinksChanged();
}

void Zarvine::ApplyDefault(int param) {
  iplug::IParam& known = Params()[size_t(param)];
  known.Set(known.Default());
  OnParamChange(param);
}

}  // namespace zarvine
