#include "sequencer/MidiSeqOverlay.h"

#include "plugin/Zarvine.h"
#include "ui/kit/PlainLook.h"

namespace zarvine {

SequencerView* MakeSequencerView(const IRECT& r, Zarvine& plugin) {
  return new MidiSeqOverlay(r, plugin);
}

MidiSeqOverlay::MidiSeqOverlay(const IRECT& r, Zarvine& plugin)
    : SequencerView(r), edit(plugin, *this) {}

// ---- For the rest of the editor

void MidiSeqOverlay::IdleTick() {
  mEndedGesture = nullptr;
  edit.Idle();
}

bool MidiSeqOverlay::TakeKey(const IKeyPress&) { return false; }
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

// ---- As a control

void MidiSeqOverlay::Hide(bool hide) {
  if (hide == IsHidden() && hide) return;
  SequencerView::Hide(hide);
  EndGesture();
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
