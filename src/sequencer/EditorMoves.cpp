// What the arrangement's editor takes from the rest of the editor: moved parameters and undo.
#include "persistence/History.h"
#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"
#include "ui/shell/SequencerView.h"

namespace zarvine {

namespace {

// The track whose lanes a parameter belongs to: 0..7 the oscillators, 8 global automation, -1 none.
int TrackOf(int param) {
  constexpr int kGlobalTrack = kOscillators;
  if (param < 0) return -1;
  if (param < kOscillators * kBlockSlots) return param / kBlockSlots;
  const struct {
    int first, count;
  } perOscillator[] = {{ParamIndex::PerOscArpRandom(0, 0), 4},
                       {ParamIndex::PerOscSpectralBlend(0), 1},
                       {ParamIndex::PerOscSampleResample(0), 1},
                       {ParamIndex::PerOscStepTrigger(0), 1}};
  for (const auto& range : perOscillator) {
    const int place = param - range.first;
    if (place >= 0 && place < range.count * kOscillators) return place / range.count;
  }
  const bool isMaster = param >= kFirstGlobalParam && param < kParamTune - 1;
  return isMaster || ParamIndex::FxNodeOfParam(param) >= 0 ? kGlobalTrack : -1;
}

}  // namespace

void Zarvine::RecordParamAutomation(int param) {
  const int track = TrackOf(param);
  const bool isApplying = pushingAutomatedValues || bulkUpdateActive || history.applyingHistory;
  if (!editor || isApplying || track < 0 || !panels.trackRecordArm[size_t(track)]) return;
  editor->sequencer->RecordAutomationValue(track, param, GetParam(param)->Normalized());
}

void Zarvine::ThinRecordedAutomation(int param) {
  if (editor) editor->sequencer->ThinRecordedAutomation(param);
}

void Zarvine::StopArrangementRecording() {
  if (editor) editor->sequencer->StopRecording();
}

void Zarvine::ShowRestoredProject() {
  if (editor) editor->sequencer->ShowRestoredProject();
}

}  // namespace zarvine
