#include "sequencer/gestures/SeqPointer.h"

#include <array>
#include <cmath>

#include "framework/core/Clock.h"
#include "persistence/History.h"
#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "sequencer/MidiSeqOverlay.h"
#include "sequencer/gestures/HeaderGestures.h"
#include "sequencer/gestures/Press.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr int64_t kMillisecond = 1'000'000;
constexpr int64_t kDoubleClick = 450 * kMillisecond, kFlash = 160 * kMillisecond;
constexpr int64_t kWheelPause = 400 * kMillisecond;        // ends a turn, which is one step
constexpr float kDoubleClickReach = 35, kClickReach = 10;  // scaled units
constexpr float kWheelStep = 24;                           // units
constexpr float kWheelZoom = 1.15f;

}  // namespace

SeqPointer::SeqPointer(MidiSeqOverlay& view) : mView(view), mEdit(view.edit) {}

// ---- Press and release

void SeqPointer::Press(float x, float y, const IMouseMod& mod) {
  if (mView.pinch.IsActive()) return;
  if (mView.gesture || mEdit.IsDragging()) Cancel();  // its release was lost
  mEdit.FollowProject();
  if (mView.importDialog.IsOpen()) return PressImportDialog(x, y);
  mEdit.BeginDrag();
  const SeqPress press{x, y, mod, iplug::Now()};
  const Thing thing = ThingAt(x, y);
  const bool isSecond = IsSecondClick(thing, press);
  mPress = mPointer = press;
  mThing = isSecond ? Thing() : thing;
  mIsDown = true;
  Flash(x, y);
  if (isSecond && ClickTwice(thing)) return;
  mAutoScroll.Begin(mView, x, y);
  Gesture::Next started = StartGesture(mView, press);
  if (!mView.IsHidden()) mView.gesture = std::move(started);
  mView.SetDirty(false);
}

void SeqPointer::PressImportDialog(float x, float y) {
  using Request = ImportDialog::Request;
  ImportDialog& dialog = mView.importDialog;
  dialog.Layout(mView.mRECT, mView.Layout().ScaleUI(1));
  const Request request = dialog.Press(x, y);
  if (request.what == Request::kClose) dialog.Close();
  if (request.what == Request::kImport) mView.ApplyMidiImport();
  if (request.what == Request::kRowMenu)
    mView.menus.ShowImportRowMenu(request.index, request.place);
  if (request.what == Request::kSlotMenu)
    mView.menus.ShowImportSlotMenu(request.index, request.place);
  mView.SetDirty(false);
}

void SeqPointer::TakeOver(Gesture::Next next) {
  mView.feedback.drag = {};
  mView.gesture = std::move(next);
  if (Gesture::Next another = mView.gesture->Drag(mPointer.x, mPointer.y, mPointer.mod)) {
    TakeOver(std::move(another));
  }
}

void SeqPointer::Drag(float x, float y, const IMouseMod& mod) {
  if (mView.importDialog.IsOpen()) {
    mView.importDialog.Drag(y);
    return mView.SetDirty(false);
  }
  mPointer = {x, y, mod, 0};
  const float moved = std::hypot(x - mPress.x, y - mPress.y);
  if (moved > mView.Layout().ScaleUI(kClickReach)) mThing = {};
  if (!mView.gesture) return;
  if (Gesture::Next next = mView.gesture->Drag(x, y, mod)) TakeOver(std::move(next));
}

void SeqPointer::Release(float x, float y, const IMouseMod& mod) {
  mView.importDialog.Release();
  mIsDown = false;
  const Gesture::Next ended = std::move(mView.gesture);
  if (ended) {
    ended->Release(x, y, mod);
  } else if (mEdit.IsDragging()) {
    mEdit.CommitProject();  // the gesture ended early
  }
  mView.EndGesture();
  mEdit.EndDrag();
}

void SeqPointer::Cancel() {
  mView.importDialog.CancelDrag();
  mIsDown = false;
  mThing = {};
  if (const Gesture::Next ended = std::move(mView.gesture)) ended->Cancel();
  mView.EndGesture();
  mEdit.EndDrag();
}

// ---- While nothing moves

void SeqPointer::Idle() {
  if (!mIsDown && mView.feedback.flashButton >= 0 && iplug::Now() >= mFlashEnd) {
    mView.feedback.flashButton = -1;
    mView.SetDirty(false);
  }
  if (!mView.gesture) return;
  if (Gesture::Next next = mView.gesture->Idle()) TakeOver(std::move(next));
  Gesture* const gesture = mView.gesture.get();
  const bool scrolls =
      gesture && mAutoScroll.Step(mView, mPointer.x, mPointer.y, gesture->ScrollsInTime(),
                                  gesture->ScrollsTracks());
  if (scrolls) Drag(mPointer.x, mPointer.y, mPointer.mod);
}

// The bottom bar shows which button was pressed.
void SeqPointer::Flash(float x, float y) {
  const SeqLayout& layout = mView.Layout();
  const std::array buttons{&layout.selectButtonRect, &layout.eraseButtonRect,
                           &layout.copyButtonRect,   &layout.pasteButtonRect,
                           &layout.joinButtonRect,   &layout.importButtonRect,
                           &layout.renderButtonRect};
  mView.feedback.flashButton = -1;
  for (size_t i = 0; i < buttons.size(); ++i) {
    const bool works = buttons[i] != &layout.joinButtonRect || mEdit.CanJoin();
    if (works && buttons[i]->Contains(x, y)) mView.feedback.flashButton = int(i);
  }
  mFlashEnd = iplug::Now() + kFlash;
}

// ---- Clicks on the same thing twice

SeqPointer::Thing SeqPointer::ThingAt(float x, float y) const {
  const SeqLayout& layout = mView.Layout();
  if (mEdit.noteEditorOpen) {
    const SeqNoteTarget* note = layout.NoteAt(x, y);
    return note ? Thing{Thing::kNote, -1, -1, note->note} : Thing();
  }
  if (!layout.ContentRectBelowRuler().Contains(x, y) || layout.IsPointInLinkFooter(x, y) ||
      layout.linkButtonRect.Contains(x, y)) {
    return {};
  }
  // A click on a handle does nothing yet, and it may cover most of a short item.
  const bool onHandle = layout.IsOnHandle(x, y);
  if (mEdit.activeLaneTrack < 0 && layout.IsOnItemTool(x, y) && !onHandle) return {};
  if (layout.SwitchOnAt(x, y) || layout.CoveredItemsAt(x, y)) return {};
  if (const CurveHandleTarget* curve = layout.CurveHandleAt(x, y)) {
    return {Thing::kCurve, curve->track, curve->lane, curve->point};
  }
  if (const PointTarget* point = layout.PointAt(x, y)) {
    return {Thing::kPoint, point->track, point->lane, point->point};
  }
  if (const ItemTarget* item = layout.ItemAt(x, y)) {
    const bool isActive = item->track == mEdit.activeTrack && item->item == mEdit.activeItem;
    return onHandle && !isActive ? Thing() : Thing{Thing::kItem, item->track, -1, item->item};
  }
  if (x >= layout.TimelineLeft()) return {};
  for (const LevelTarget& level : layout.levelTargets) {
    if (level.hit.Contains(x, y)) return {Thing::kLevel, level.track};
  }
  for (const HeaderButtonTarget& button : layout.headerButtonTargets) {
    if (button.rect.Contains(x, y)) return {};
  }
  const int track = layout.TrackAtY(y);
  return SeqModel::IsOscTrack(track) ? Thing{Thing::kTrack, track} : Thing();
}

bool SeqPointer::IsSecondClick(const Thing& thing, const SeqPress& press) const {
  return thing.kind != Thing::kNone && thing == mThing && !press.mod.R &&
         mEdit.editTool == kToolEdit && press.time - mPress.time <= kDoubleClick &&
         std::hypot(press.x - mPress.x, press.y - mPress.y) <=
             mView.Layout().ScaleUI(kDoubleClickReach);
}

bool SeqPointer::ClickTwice(const Thing& thing) {
  const bool isOnCurve = thing.kind == Thing::kCurve || thing.kind == Thing::kPoint;
  if (isOnCurve && mEdit.laneDrawMode) return false;
  switch (thing.kind) {
    case Thing::kNote: {
      const std::vector<int> notes = mEdit.NotesToEdit();
      if (std::find(notes.begin(), notes.end(), thing.index) == notes.end()) {
        mEdit.selectedNotes = {thing.index};
        mEdit.activeNote = thing.index;
      }
      mEdit.DeleteSelection(mView.VisibleBeats());
      return true;
    }
    case Thing::kCurve: {
      mEdit.SetActiveLane(thing.track, thing.lane);
      AutomationPoint& point = mEdit.ActiveLane()->points[size_t(thing.index)];
      point.type = CurveType::Linear;
      point.curve = 0;
      mEdit.Edited();
      return true;
    }
    case Thing::kPoint: {
      mEdit.SetActiveLane(thing.track, thing.lane);
      std::vector<AutomationPoint>& points = mEdit.ActiveLane()->points;
      points.erase(points.begin() + thing.index);
      mEdit.ClearPointState();
      mEdit.Edited();
      return true;
    }
    case Thing::kItem:
      if (!mEdit.OpenNoteEditor(thing.track, thing.index)) return false;
      mView.Layout().ScrollToNotes();
      mEdit.TellWindow();
      return true;
    case Thing::kLevel:  // the first click moved it
      mEdit.plugin.history.ContinueLastPress();
      ResetTrackLevel(mEdit, thing.track);
      return true;
    case Thing::kTrack:
      if (mEdit.selectingTracks || mEdit.recording) return false;
      mEdit.plugin.panels.focusedOscillator = thing.track;
      mEdit.plugin.UpdateFocusGroup();
      EditorOf(mView).HideMidiSequencerAndScrollTo(thing.track);
      return true;
    default:
      return false;
  }
}

// ---- Without a button

void SeqPointer::Wheel(float x, float y, const IMouseMod& mod, float notches) {
  if (mView.importDialog.IsOpen()) {
    if (!mod.S) mView.importDialog.Wheel(notches);
    return mView.SetDirty(false);
  }
  SeqLayout& layout = mView.Layout();
  const bool isOnHeaders =
      !mod.sideways && !mEdit.noteEditorOpen && layout.ContentRectBelowRuler().Contains(x, y);
  for (const LevelTarget& target : layout.levelTargets) {
    if (!isOnHeaders || !target.hit.Contains(x, y)) continue;
    const int track = target.track;
    const float level = TrackLevel(mEdit, track) + notches * (mod.S ? 0.005f : 0.02f);
    const int64_t now = iplug::Now();
    const bool turnsOn = track == mWheelTrack && now - mLastWheel < kWheelPause;
    mWheelTrack = track;
    mLastWheel = now;
    History& history = mEdit.plugin.history;
    if (!mIsDown) history.BeginPress();
    if (turnsOn) history.ContinueLastPress();
    BeginTrackLevel(mEdit, track);
    SetTrackLevel(mEdit, track, level);
    EndTrackLevel(mEdit, track);
    if (!mIsDown) history.EndPress();
    return;
  }
  if (mView.gesture && !mView.gesture->OutlivesWheel()) Cancel();
  SeqZoom& zoom = mEdit.zoom;
  if (mod.A) {
    layout.SetLaneZoom(zoom.laneZoom * std::pow(kWheelZoom, notches), y);
  } else if (mod.C) {
    layout.ZoomAroundX(zoom.zoomX * std::pow(kWheelZoom, notches), x);
  } else if (mod.S) {
    zoom.scrollBeat -= notches * kWheelStep / layout.PixelsPerBeat();
  } else {
    zoom.scrollY -= notches * kWheelStep;
  }
  mEdit.TellWindow();
  if (mView.gesture) Drag(mPointer.x, mPointer.y, mPointer.mod);
}

// The tools of the active item stand at the end that the pointer is nearer to.
void SeqPointer::Hover(float x, float y) {
  const SeqLayout& layout = mView.Layout();
  if (mView.gesture || mEdit.noteEditorOpen || layout.IsOnItemTool(x, y)) return;
  for (const ItemTarget& target : layout.itemTargets) {
    const bool isActive = target.track == mEdit.activeTrack && target.item == mEdit.activeItem;
    if (!isActive || !target.body.Contains(x, y)) continue;
    const bool left = layout.HasToolsAtLeft(target, x);
    if (std::exchange(mView.feedback.hoverLeftEdge, left) != left) mEdit.TellWindow();
    return;
  }
}

}  // namespace zarvine
