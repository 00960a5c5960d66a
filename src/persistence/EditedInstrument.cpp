#include "persistence/EditedInstrument.h"

#include "engine/ZarvineDSP.h"
#include "media/OscillatorMedia.h"
#include "persistence/PanelState.h"
#include "plugin/GlobalLinks.h"
#include "plugin/LiveWaveformRing.h"
#include "plugin/ModLinks.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/OpenProject.h"
#include "plugin/arrangement/ProjectSnapshot.h"

namespace zarvine {

int EditedInstrument::ParamCount() const { return kParameters; }
double EditedInstrument::ParamValue(int param) const { return mSynth.ParamValue(param); }
bool EditedInstrument::IsLoading() const { return mSynth.bulkUpdateActive; }

EditableState EditedInstrument::GetEditableState() const {
  EditableState state;
  for (int param = 0; param < kParameters; ++param) state.params.push_back(ParamValue(param));
  for (size_t o = 0; o < kOscillators; ++o) {
    ZarvineDSP& engine = mSynth.engines[o];
    for (int lfo = -1; lfo < kLfos; ++lfo) {
      state.shapes[o][size_t(lfo + 1)] = {engine.Shape(lfo).points, engine.Mirror(lfo)};
    }
    state.samplePaths[o] = mSynth.media[o].Get()->samplePath;
    SectionExtras& extras = state.extras[o];
    extras.noteHighlight = mSynth.panels.noteHighlight[o];
    extras.waveformSpeed = mSynth.waveforms.oscillatorSpeed[o];
    extras.arpLink = mSynth.arpLink[o];
    for (size_t l = 0; l < kLfos; ++l) extras.perNoteRandom[l] = engine.lfos[l].perNoteRandom;
  }
  for (const ModLink& link : GetAllLinks(mSynth)) {
    state.links[{link.source, link.param}] = link.depth;
  }
  return state;
}

// ---- Undo and redo

void EditedInstrument::SetSample(int oscillator, const std::string& path) {
  mSynth.LoadOscillatorSample(oscillator, path);
}

void EditedInstrument::SetShape(int oscillator, int lfo, const std::vector<ShapePoint>& points,
                                bool mirror) {
  mSynth.SetShape(oscillator, lfo, points, mirror);
}

void EditedInstrument::SetParam(int index, double value) {
  iplug::IParam& param = *mSynth.GetParam(index);
  value = param.Constrain(value);
  mSynth.BeginInformHostOfParamChangeFromUI(index);
  mSynth.SetParameterValue(index, param.Normalize(value));
  mSynth.EndInformHostOfParamChangeFromUI(index);
  param.Set(value);  // the way through 0..1 costs the last digits
}

void EditedInstrument::SetLink(int source, int param, double depth) {
  RestoreLinkDepth(mSynth, source, param, depth);
}

void EditedInstrument::SetExtras(int oscillator, const SectionExtras& extras) {
  const size_t o = size_t(oscillator);
  mSynth.panels.noteHighlight[o] = extras.noteHighlight;
  mSynth.waveforms.oscillatorSpeed[o] = extras.waveformSpeed;
  for (size_t l = 0; l < kLfos; ++l) {
    mSynth.engines[o].lfos[l].perNoteRandom = extras.perNoteRandom[l];
  }
  if (mSynth.arpLink[o] != extras.arpLink) {
    mSynth.arpLink[o] = extras.arpLink;
    mSynth.ApplyArpLinkChange();
  }
  mSynth.requests.Ask(kRedrawNoteMasks);
}

void EditedInstrument::SetProject(const ProjectSnapshot& target) {
  ProjectSnapshot current;
  {
    std::lock_guard lock(mSynth.projectMutex);
    current = mSynth.project;
  }
  mSynth.SubmitProject(ProjectSnapshot::MergeForUndo(current, target), 0);
  if (mSynth.openProject) mSynth.openProject->ShowRestoredProject();
  OnEdited();
}

// ---- What goes along with the steps

void EditedInstrument::OnGestureBegins(int param) {
  mSynth.touchedParam = param;
  if (mSynth.openProject) mSynth.openProject->RecordParamAutomation(param);
}

void EditedInstrument::OnGestureEnds(int param) {
  if (mSynth.openProject) {
    mSynth.openProject->RecordParamAutomation(param);
    mSynth.openProject->ThinRecordedAutomation(param);
  }
  mSynth.touchedParam = -1;
}

void EditedInstrument::EndArrangementEdits() {
  if (mSynth.openProject) mSynth.openProject->StopRecording();
}

void EditedInstrument::OnStepsChanged() { mSynth.requests.Ask(kRedrawHistory); }
void EditedInstrument::OnEdited() { mSynth.stateModified = true; }
void EditedInstrument::OnRestored() { mSynth.requests.Ask(kRedrawHistory | kRedrawAll); }

}  // namespace zarvine
