#include "persistence/EditedInstrument.h"

#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "media/OscillatorMedia.h"
#include "persistence/PanelState.h"
#include "plugin/GlobalLinks.h"
#include "plugin/HeldKeys.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/ModLinks.h"
#include "plugin/Settings.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/OpenProject.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

int EditedInstrument::ParamCount() const { return kParameters; }
double EditedInstrument::ParamValue(int param) const { return mPlugin.OwnParamValue(param); }
bool EditedInstrument::IsLoading() const { return mPlugin.bulkUpdateActive; }

SongTempo EditedInstrument::Tempo() const {
  return {mPlugin.settings.masterTempo, mPlugin.transport.numerator, mPlugin.transport.denominator};
}

namespace {

Setup GetSetup(Zarvine& plugin) {
  const HeldKeys& keys = plugin.heldKeys;
  Setup setup{.stages = plugin.pedals.Stages(),
              .chord = {},
              .chordPlayback = keys.chordPlayback,
              .oneKeyFlip = keys.oneKeyFlip,
              .scaleRoot = keys.scaleRoot,
              .scale = keys.scaleIndex};
  for (size_t node = 0; node < setup.sums.size(); ++node) {
    setup.sums[node] = plugin.pedals.Sum(FxNodeId(node));
  }
  const std::lock_guard lock(plugin.projectMutex);
  setup.chord = keys.Chord();
  return setup;
}

}  // namespace

EditableState EditedInstrument::GetEditableState() const {
  EditableState state;
  for (int param = 0; param < kParameters; ++param) state.params.push_back(ParamValue(param));
  for (size_t o = 0; o < kOscillators; ++o) {
    ZarvineDSP& engine = mPlugin.engines[o];
    for (int lfo = -1; lfo < kLfos; ++lfo) {
      state.shapes[o][size_t(lfo + 1)] = {engine.Shape(lfo).points, engine.Mirror(lfo)};
    }
    state.samplePaths[o] = mPlugin.media[o].Get()->samplePath;
    SectionExtras& extras = state.extras[o];
    extras.noteHighlight = mPlugin.panels.noteHighlight[o];
    extras.waveformSpeed = mPlugin.waveforms.oscillatorSpeed[o];
    extras.arpLink = mPlugin.arpLink[o];
    for (size_t l = 0; l < kLfos; ++l) extras.perNoteRandom[l] = engine.lfos[l].perNoteRandom;
  }
  for (const ModLink& link : GetAllLinks(mPlugin)) {
    state.links[{link.source, link.param}] = link.depth;
  }
  state.setup = GetSetup(mPlugin);
  return state;
}

// ---- Undo and redo

void EditedInstrument::SetSample(int oscillator, const std::string& path) {
  mPlugin.LoadOscillatorSample(oscillator, path);
}

void EditedInstrument::SetShape(int oscillator, int lfo, const std::vector<ShapePoint>& points,
                                bool mirror) {
  mPlugin.SetShape(oscillator, lfo, points, mirror);
}

void EditedInstrument::SetParam(int index, double value) {
  iplug::IParam& param = *mPlugin.GetParam(index);
  value = param.Constrain(value);
  mPlugin.BeginInformHostOfParamChangeFromUI(index);
  mPlugin.SendParameterValueFromUI(index, param.Normalize(value));
  mPlugin.EndInformHostOfParamChangeFromUI(index);
  param.Set(value);  // the way through 0..1 costs the last digits
}

void EditedInstrument::SetLink(int source, int param, double depth) {
  RestoreLinkDepth(mPlugin, source, param, depth);
}

void EditedInstrument::SetExtras(int oscillator, const SectionExtras& extras) {
  const size_t o = size_t(oscillator);
  mPlugin.panels.noteHighlight[o] = extras.noteHighlight;
  mPlugin.waveforms.oscillatorSpeed[o] = extras.waveformSpeed;
  for (size_t l = 0; l < kLfos; ++l) {
    mPlugin.engines[o].lfos[l].perNoteRandom = extras.perNoteRandom[l];
  }
  if (mPlugin.arpLink[o] != extras.arpLink) {
    mPlugin.arpLink[o] = extras.arpLink;
    mPlugin.ApplyArpLinkChange();
  }
  mPlugin.requests.Ask(kRedrawNoteMasks);
}

// Only what differs: pedals take long to build, and another chord ends all keys.
void EditedInstrument::SetSetup(const Setup& setup) {
  const Setup now = GetSetup(mPlugin);
  if (setup.stages != now.stages) mPlugin.ArrangePedals(setup.stages);
  for (size_t node = 0; node < setup.sums.size(); ++node) {
    mPlugin.pedals.SetSum(FxNodeId(node), setup.sums[node]);
  }
  if (setup.chord != now.chord || setup.chordPlayback != now.chordPlayback) {
    mPlugin.RestoreChord(setup.chord, setup.chordPlayback);
  }
  mPlugin.SetOneKeyFlip(setup.oneKeyFlip);
  mPlugin.SetScale(setup.scaleRoot, setup.scale);
}

void EditedInstrument::SetTempo(const SongTempo& tempo) {
  mPlugin.SetTempo(tempo.bpm);
  mPlugin.SetTimeSignature(tempo.numerator, tempo.denominator);
}

void EditedInstrument::SetMacroName(int macro, const std::string& name) {
  mPlugin.SetMacroName(macro, name);
  mPlugin.DirtyParametersFromUI();
}

void EditedInstrument::SetProject(const ProjectSnapshot& target) {
  ProjectSnapshot current;
  {
    std::lock_guard lock(mPlugin.projectMutex);
    current = mPlugin.project;
  }
  mPlugin.SubmitProject(ProjectSnapshot::MergeForUndo(current, target), 0);
  if (mPlugin.openProject) mPlugin.openProject->ShowRestoredProject();
}

// ---- What goes along with the steps

void EditedInstrument::OnGestureBegins(int param) {
  mPlugin.touchedParam = param;
  mPlugin.RecordHeldParam();
}

void EditedInstrument::OnGestureEnds(int param) {
  mPlugin.RecordHeldParam();
  if (mPlugin.openProject) mPlugin.openProject->EndParamAutomation(param);
  mPlugin.touchedParam = -1;
}

void EditedInstrument::OnGestureSettled(bool changed) { mPlugin.stateModified.EndTrial(changed); }

void EditedInstrument::EndArrangementEdits() {
  if (mPlugin.openProject) mPlugin.openProject->StopRecording();
}

void EditedInstrument::OnStepEnds() {
  if (mPlugin.openProject) mPlugin.openProject->FollowConnections();
}

void EditedInstrument::OnStepsChanged() { mPlugin.requests.Ask(kRedrawHistory); }
void EditedInstrument::OnEdited() { mPlugin.stateModified = true; }
void EditedInstrument::OnRestored() {
  OnEdited();
  mPlugin.requests.Ask(kRedrawHistory | kRedrawAll);
}

}  // namespace zarvine
