// What the instrument tells the arrangement's editor: moved parameters and undo.
#include "persistence/History.h"
#include "persistence/PanelState.h"
#include "plugin/OfflineRender.h"
#include "plugin/RecordedMidi.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/MicTakes.h"
#include "songedit/ArrangementEditor.h"

namespace zarvine {

namespace {

// The track whose lanes a parameter belongs to: 0..7 the oscillators, 8 global automation, -1 none.
int TrackOf(int param) {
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

int ArrangementEditor::RecordingTrackOf(int param) const {
  const int track = TrackOf(param);
  const bool isApplying = plugin.pushingAutomatedValues || plugin.bulkUpdateActive ||
                          plugin.history.IsApplying() || plugin.offlineRender.active;
  return !isApplying && IsArmed(track) ? track : -1;
}

void ArrangementEditor::RecordParamAutomation(int param, double before) {
  const int track = RecordingTrackOf(param);
  if (track < 0) return;
  recorder.RecordParam(track, param, float(plugin.GetParam(param)->Normalize(before)));
}

void ArrangementEditor::EndParamAutomation(int param) { recorder.EndMoves(param); }

void ArrangementEditor::StopRecording() {
  mWindow->FinishGesture();
  EndDrag();
  recorder.EndTake();
  CollectMicRecordings();  // also one that couldn't be saved before
  recorder.KeepSoFar();
}

// A host would hear the metronome for ever, and record all that it plays. What PLAY has started
// goes on.
void ArrangementEditor::LeaveWindow() {
  StopRecording();
  preview.Release();
  // Either would cost a block of sound. A count-in may just have ended.
  if (plugin.recordedMidi.recording) plugin.SetSequencerRecording(false);
  if (plugin.transport.micTrackArmed) plugin.SetMicTrackArmed(false);
  plugin.panels.trackRecordArm.fill(false);
  recorder.SyncRecordArmToPlugin();
  if (transport.playsForRecording && plugin.transport.playing) transport.StopPlayback();
}

void ArrangementEditor::ShowRestoredProject() {
  const SeqRecorder::StepNotes before = recorder.CountStepNotes();
  knownLoad = plugin.micTakes.loadCount;  // still the same song: new clips belong to it
  ReloadFromProject(true);
  recorder.FollowRestoredSteps(before);
}

}  // namespace zarvine
