#include "persistence/EditedInstrument.h"

#include "engine/ZarvineDSP.h"
#include "media/OscillatorMedia.h"
#include "persistence/PanelState.h"
#include "plugin/GlobalLinks.h"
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
  if (mPlugin.openProject) mPlugin.openProject->RecordParamAutomation(param);
}

void EditedInstrument::OnGestureEnds(int param) {
  if (mPlugin.openProject) {
    mPlugin.openProject->RecordParamAutomation(param);
    mPlugin.openProject->ThinRecordedAutomation(param);
  }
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
