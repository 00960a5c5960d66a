#include "sequencer/MidiSeqOverlay.h"

#include "plugin/Zarvine.h"
#include "ui/kit/PlainLook.h"

namespace zarvine {

SequencerView* MakeSequencerView(const IRECT& r, Zarvine& plugin) {
  return new MidiSeqOverlay(r, plugin);
}

MidiSeqOverlay::MidiSeqOverlay(const IRECT& r, Zarvine& plugin)
    : SequencerView(r), edit(plugin, *this) {
  mDblAsSingleClick = true;  // SeqPointer knows what was clicked twice, also by a finger
}

// ---- For the rest of the editor

void MidiSeqOverlay::IdleTick() {
  mEndedGesture = nullptr;
  edit.Idle();
  pointer.Idle();
  FollowRender();
}

int MidiSeqOverlay::HitTestElement(float x, float y) const {
  return IsHidden() ? -1 : zarvine::HitTestElement(Layout(), edit, feedback, x, y);
}
int MidiSeqOverlay::LinkGroup(int track) const { return edit.tracks[size_t(track)].linkGroup; }
void MidiSeqOverlay::ApplyTrackLinks() { edit.links.ApplyTrackLinks(false); }
void MidiSeqOverlay::RestartTrackRecording(int track) {
  edit.recorder.RestartTrackRecording(track);
}
void MidiSeqOverlay::UpdateRecordingState() { edit.recorder.UpdateRecordingState(); }

void MidiSeqOverlay::RecordAutomationValue(int track, int param, double position) {
  edit.recorder.RecordAutomationValue(track, param, float(position));
}

void MidiSeqOverlay::ThinRecordedAutomation(int param) {
  edit.recorder.ThinRecordedAutomation(param);
}

void MidiSeqOverlay::StopRecording() {
  EndGesture();
  edit.EndDrag();
  edit.recorder.StopRecording();
}

void MidiSeqOverlay::ShowRestoredProject() { edit.ReloadFromProject(true); }

// ---- For edits

void MidiSeqOverlay::ArrangementChanged() {
  mLayoutIsOld = true;
  SetDirty(false);
}

void MidiSeqOverlay::SoundingChanged() { SetDirty(false); }

// It may be the one that made the edit, so it lives until the next tick.
void MidiSeqOverlay::EndGesture() {
  if (gesture) mEndedGesture = std::move(gesture);
  feedback.drag = {};
  ArrangementChanged();
}

void MidiSeqOverlay::ShowMessage(const std::string& text, const std::string& caption) {
  GetUI()->ShowMessageBox(text, caption);
}

// ---- For gestures

void MidiSeqOverlay::HearNote(int pitch, int velocity) {
  const int mask = edit.links.ItemLinkTrackMask(edit.activeTrack, edit.activeItem);
  edit.PreviewNote(mask, pitch, velocity);
}

void MidiSeqOverlay::FollowActiveItem() {
  const SeqItem* item = edit.ActiveItem();
  if (!item) return;
  if (SeqModel::IsOscTrack(edit.activeTrack)) {
    const int mask = edit.links.ItemLinkTrackMask(edit.activeTrack, edit.activeItem);
    if (!edit.recording) edit.selectedTrackMask = mask;
    edit.recorder.editedItems.clear();
    if (item->notes.empty()) {
      edit.recorder.editedItems = edit.links.CollectLinkedItems(edit.activeTrack, edit.activeItem);
    }
  }
  edit.recorder.SyncRecordArmToPlugin();
}

SeqRange MidiSeqOverlay::VisibleBeats() const {
  return {edit.zoom.scrollBeat, edit.zoom.scrollBeat + edit.VisibleBeatSpan()};
}

// ---- As a control

void MidiSeqOverlay::Hide(bool hide) {
  if (hide == IsHidden() && hide) return;
  pointer.Cancel();
  SequencerView::Hide(hide);
  edit.SetVisible(!hide);
  if (!hide) OnResize();
}

void MidiSeqOverlay::OnResize() {
  mLayoutIsOld = true;
  Layout().FitTracksToHeight();
  ArrangementChanged();
}

SeqLayout& MidiSeqOverlay::Layout() const {
  if (mLayoutIsOld) mLayout.Update(mRECT, feedback);
  mLayoutIsOld = false;
  return mLayout;
}

void MidiSeqOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, "ARRANGEMENT"); }

}  // namespace zarvine
