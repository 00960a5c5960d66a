#include "sequencer/MidiSeqOverlay.h"

#include <cmath>

#include "framework/core/Clock.h"
#include "plugin/Capture.h"
#include "plugin/Metronome.h"
#include "plugin/Settings.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "sequencer/view/PaintImportDialog.h"
#include "ui/routing/RoutingMatrixOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

SequencerView* MakeSequencerView(const IRECT& r, ArrangementEditor& arrangement) {
  return new MidiSeqOverlay(r, arrangement);
}

MidiSeqOverlay::MidiSeqOverlay(const IRECT& r, ArrangementEditor& arrangement)
    : SequencerView(r), edit(arrangement) {
  edit.ShowIn(*this);
  mDblAsSingleClick = true;  // SeqPointer knows what was clicked twice, also by a finger
}

// ---- For the rest of the editor

void MidiSeqOverlay::CloseOthers() { EditorOf(*this).routingMatrixOverlay->Hide(true); }

void MidiSeqOverlay::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }

void MidiSeqOverlay::OnIdleTick() {
  mEndedGesture = nullptr;
  pointer.Idle();
  FollowRender();
  if (!IsHidden()) FollowInstrument();
  // Where hundreds of notes play, some item lights up or goes dark all the time.
  constexpr int64_t kLightTime = 60'000'000;  // ns
  if (mLightsAreOld && iplug::Now() - mLightsTime >= kLightTime) {
    mLightsTime = iplug::Now();
    DrawAnew();
  }
}

std::optional<int> MidiSeqOverlay::HintIdAt(float x, float y) const {
  const int id = HitTestElement(Layout(), edit, feedback, x, y);
  return id < 0 ? std::nullopt : std::optional(id);
}

// ---- For edits

void MidiSeqOverlay::ArrangementChanged() {
  mLayoutIsOld = true;
  DrawAnew();
}

void MidiSeqOverlay::DrawAnew() {
  mKept = nullptr;
  mLightsAreOld = false;
  SetDirty(false);
}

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
  mKept = nullptr;
  mWaveforms.Clear();
  edit.SetVisible(!hide);
  if (!hide) OnResize();
}

void MidiSeqOverlay::OnResize() {
  mLayoutIsOld = true;
  Layout().FitTracksToHeight();
  ArrangementChanged();
}

SeqLayout& MidiSeqOverlay::Layout() const {
  if (mLayoutIsOld) mLayout.RebuildHitTargets(mRECT, feedback);
  mLayoutIsOld = false;
  return mLayout;
}

// ---- Drawing

// Until something changes, one drawing of the arrangement serves all frames.
void MidiSeqOverlay::Draw(IGraphics& g) {
  SeqPainter painter(g, Layout(), edit, feedback, mWaveforms);
  if (!g.DrawingValid(mKept.get()) || g.onText) {  // who reads along wants to see it drawn
    g.BeginDrawing();
    painter.DrawArrangement();
    mKept = g.EndDrawing();
  }
  g.ShowDrawing(*mKept);
  painter.DrawMoving(mLevels);
  painter.DrawTools();
  if (!importDialog.IsOpen()) return;
  importDialog.Layout(mRECT, Layout().ScaleUI(1));
  DrawImportDialog(g, importDialog, mRECT, Layout().ScaleUI(1));
}

// What the arrangement shows of the instrument besides the project.
std::vector<float> MidiSeqOverlay::ShownValues() const {
  std::vector<float> values{float(edit.plugin.settings.masterTempo),
                            float(edit.plugin.metronome.preCountBeat),
                            float(edit.plugin.transport.micTrackArmed)};
  for (int track = 0; track < int(edit.tracks.size()); ++track) {
    values.push_back(edit.IsArmed(track));
    values.push_back(edit.IsOscOff(track));
    for (const AutomationLane& lane : edit.tracks[size_t(track)].lanes) {
      if (lane.points.empty()) values.push_back(edit.LaneValueAt(track, lane, 0));
    }
  }
  return values;
}

void MidiSeqOverlay::FollowInstrument() {
  std::vector<float> values = ShownValues();
  if (mWaveforms.TakeDecoded() || values != mShownValues) {
    mShownValues = std::move(values);
    ArrangementChanged();
  }
  std::vector<float> faders;
  for (int track = 0; track < int(edit.tracks.size()); ++track) {
    faders.push_back(TrackLevel(edit, track));
  }
  if (faders != mFaders) {
    mFaders = std::move(faders);
    mLayoutIsOld = true;  // they are pressed where they stand
    SetDirty(false);
  }
  // A meter jumps up and falls slowly.
  constexpr float kFall = 0.85f, kVisible = 1e-4f;
  for (size_t i = 0; i < std::min(edit.tracks.size(), mLevels.size()); ++i) {
    const float level = std::max(mLevels[i] * kFall, float(edit.plugin.capture.levels[i]));
    if (std::fabs(level - mLevels[i]) > kVisible) SetDirty(false);
    mLevels[i] = level;
  }
  if (std::exchange(mShownBeat, edit.cursorBeat) != edit.cursorBeat) {
    mLayoutIsOld = true;  // SPLIT goes with the playhead
    SetDirty(false);
  }
}

}  // namespace zarvine
