/*
 * Decides what a press does by offering it to the parts of the window in a fixed order, until one
 * takes it. A taker either acts on the editor at once or stores a gesture, which StartGesture
 * hands back to follow the pointer. Where targets overlap, the order of the calls decides which
 * wins. Takers prepare the active lane, item or selection before they start a gesture, because
 * gesture constructors read that state.
 */
#include "sequencer/gestures/Press.h"

#include <algorithm>
#include <cmath>

#include "sequencer/MidiSeqOverlay.h"
#include "sequencer/gestures/HeaderGestures.h"
#include "sequencer/gestures/ItemGestures.h"
#include "sequencer/gestures/PointGestures.h"
#include "sequencer/gestures/RulerGestures.h"
#include "sequencer/gestures/SpaceGestures.h"
#include "sequencer/gestures/SweepGestures.h"
#include "sequencer/gestures/ViewGestures.h"

namespace zarvine {

Gesture::Next StartGesture(MidiSeqOverlay& view, const SeqPress& press) {
  PressReader read(view, press);
  // The chain stops at the first true. The playhead's handle reaches into the ruler, so it is
  // asked first. Curves come before panning, so that mod.S on a point adds it to the selection,
  // and header buttons come before the header they lie on.
  const bool isTaken = read.TakeToolbar() || read.TakeBottomBar() || read.TakeScrollBar() ||
                       read.IsOutside() || read.TakeTrackCommand() || read.TakeItemTool() ||
                       read.TakeNoteEditor() || read.TakePlayhead() || read.TakeRuler() ||
                       read.TakeLevel() || read.TakeHeaderButton() || read.TakeCurve() ||
                       read.TakePan() || read.TakeHeader() || read.TakeRowButton() ||
                       read.TakeItem() || read.TakeLane();
  if (!isTaken) read.StartOnEmptySpace();
  // The gesture is a member, so it has to be moved out explicitly. It is null when the press only
  // acted.
  return std::move(read.gesture);
}

PressReader::PressReader(MidiSeqOverlay& view, const SeqPress& press)
    : mView(view), mEdit(view.edit), mLayout(view.Layout()), mPress(press) {}

bool PressReader::IsBelowRuler() const { return mPress.y >= mLayout.contentRect.T + kRulerHeight; }

// ---- Buttons between tracks and around items

bool PressReader::TakeTrackCommand() {
  if (IsOn(mLayout.deletePointsRect)) {
    mEdit.DeleteSelectedPoints(mView.VisibleBeats());
    return true;
  }
  if (mLayout.IsOnAddAudioTrackButton(mPress.x, mPress.y)) {
    const int track = mEdit.AddAudioTrack();
    // A negative result means that no track was added. Scrolling changes the layout, so it goes
    // through the view, not through the const mLayout.
    if (track >= 0) mView.Layout().ScrollToTrack(track);
    mEdit.TellWindow();
    return true;
  }
  for (const LinkFooterTarget& footer : mLayout.linkFooterTargets) {
    if (!IsOn(footer.rect)) continue;
    mEdit.links.UnlinkTrackGroup(footer.linkGroup);
    return true;
  }
  if (!IsOn(mLayout.linkButtonRect)) return false;
  mEdit.links.LinkSelectedTracks();
  return true;
}

bool PressReader::TakeItemTool() {
  SeqItem* item = mEdit.ActiveItem();
  // The item's buttons count only in the arrangement and while no automation lane is active.
  if (!item || mEdit.noteEditorOpen || mEdit.activeLaneTrack >= 0) return false;
  if (IsOn(mLayout.reverseButtonRect)) {
    item->reverse = !item->reverse;
    mEdit.Edited();
  } else if (IsOn(mLayout.resampleButtonRect)) {
    item->resample = !item->resample;
    mEdit.Edited();
  } else if (IsOn(mLayout.slideButtonRect)) {
    Start<ClipSlide>();
  } else if (IsOn(mLayout.splitButtonRect)) {
    mEdit.SplitAtCursor();
  } else if (IsOn(mLayout.unlinkItemsButtonRect)) {
    mEdit.links.UnlinkActiveItem();
  } else if (IsOn(mLayout.deleteButtonRect)) {
    mEdit.DeleteSelection(mView.VisibleBeats());
  } else {
    // Not on a button: the press goes on to the parts below.
    return false;
  }
  return true;
}

// ---- Time

bool PressReader::TakePlayhead() {
  const float x = mLayout.BeatToX(mEdit.cursorBeat);
  // The cursor itself must be in view, or a handle scrolled off the timeline could still be caught
  // near its edge.
  const bool isHit = mLayout.IsOnTimeline(x) && std::fabs(mPress.x - x) <= mLayout.ScaleUI(16) &&
                     mPress.y <= mLayout.contentRect.T + mLayout.ScaleUI(22);
  return isHit && Start<PlayheadDrag>();
}

bool PressReader::TakeRuler() {
  // All presses above the content are used up here, even where they do little.
  if (IsBelowRuler()) return false;
  if (!IsOn(mLayout.rulerRect)) {
    mEdit.selectingTracks = false;  // the corner above the headers
    mEdit.TellWindow();
  } else if (IsOn(mLayout.addRegionButtonRect)) {
    mEdit.transport.AddRegion(mEdit.loopStart, mEdit.loopEnd);
  } else if (IsOn(mLayout.removeLoopButtonRect)) {
    // An empty range takes the loop away.
    mEdit.transport.SetLoop(0, 0);
  } else if (const int region = mLayout.RegionAtX(mPress.x, mPress.y); region >= 0) {
    Start<RegionTap>(region);
  } else {
    Start<RulerTap>();
  }
  return true;
}

// ---- Headers

bool PressReader::TakeLevel() {
  // Levels are tried before the header buttons and the header itself.
  for (const LevelTarget& target : mLayout.levelTargets) {
    if (IsOn(target.hit)) return Start<LevelDrag>(int(target.track));
  }
  return false;
}

bool PressReader::TakeHeaderButton() {
  for (const HeaderButtonTarget& target : mLayout.headerButtonTargets) {
    if (!IsOn(target.rect)) continue;
    PressHeaderButton(target.track, target.kind, target.lane, IRECT(target.rect));
    return true;
  }
  return false;
}

// The button is gone from the layout once something changes.
void PressReader::PressHeaderButton(int track, int kind, int lane, const IRECT& button) {
  mEdit.preview.Release();
  // Read before SetActiveLane below, after which the lane would match in any case. While lane 0 is
  // being drawn on, the draw button of lane 1 finds false here, so drawing stays on and passes to
  // lane 1.
  const bool isDrawing =
      mEdit.laneDrawMode && mEdit.activeLaneTrack == track && mEdit.activeLaneIndex == lane;
  // The curve and draw buttons work on the lane's points, so they keep the point state.
  if (kind != kLaneCurve && kind != kLaneDraw) mEdit.ClearPointState();
  const IRECT place = button;
  switch (kind) {
    case kHeaderMute:
      return mEdit.ToggleMute(track);
    case kHeaderSolo:
      return mEdit.ToggleSolo(track);
    case kHeaderEnvelopes:
      return mEdit.ToggleLanes(track);
    case kHeaderArm:
      // On audio tracks other than kMicTrack this button deletes the track, so it never arms them.
      if (mEdit.IsAudioTrack(track) && track != kMicTrack) return mEdit.DeleteAudioTrack(track);
      return mEdit.ToggleArm(track);
    case kLaneSelect:
      mEdit.SetActiveLane(track, lane);
      mEdit.TellWindow();
      return mView.menus.ShowLaneTargetMenu(track, lane, place);
    case kLaneAdd:
      if (mEdit.AddAutomationLane(track)) mEdit.Edited();
      return;
    case kLaneDelete:
      return mEdit.DeleteAutomationLane(track, lane);
    case kLaneCurve:
      mEdit.SetActiveLane(track, lane);
      mEdit.NextCurveType();
      return mEdit.TellWindow();
    // The draw button, which turns drawing on for this lane or off again.
    default:
      mEdit.SetActiveLane(track, lane);
      mEdit.laneDrawMode = !isDrawing;
      mEdit.TellWindow();
  }
}

bool PressReader::TakeHeader() {
  const int track = mLayout.TrackAtY(mPress.y);
  if (mPress.x >= mLayout.TimelineLeft() || !mEdit.IsTrack(track)) return false;
  // Oscillator tracks wait for the gesture to see what the press becomes. Other tracks, and
  // presses with mod.C, are selected at once.
  if (SeqModel::IsOscTrack(track) && !mPress.mod.C) return Start<HeaderTap>(track);
  mEdit.SelectTrack(track, mPress.mod.C || mEdit.selectingTracks, false);
  return true;
}

// ---- Automation

bool PressReader::TakeCurve() {
  const int track = mEdit.activeLaneTrack;
  // ActiveLane is tested before the track is used as an index, since that is negative when no lane
  // is active. Drawing comes before the points, so a press on a point in this row draws over it.
  const bool draws = mEdit.laneDrawMode && mEdit.ActiveLane() && mEdit.tracks[track].lanesShown &&
                     IsOn(mLayout.LaneRect(track, mEdit.activeLaneIndex));
  if (draws) return Start<CurveDrawing>();
  if (const PointTarget* target = mLayout.PointAt(mPress.x, mPress.y)) {
    const PointRef point{target->track, target->lane, target->point};
    const bool adds = mPress.mod.C || mPress.mod.S;
    // PointMove copies the point from the active lane in its constructor, so the lane must be set
    // first. An unselected point replaces the selection, but pressing a selected one keeps the
    // group for the move.
    mEdit.SetActiveLane(point.track, point.lane);
    if (!adds && !mEdit.selectedPoints.contains(point.point)) mEdit.selectedPoints.clear();
    mEdit.selectedPoints.insert(point.point);
    mEdit.TellWindow();
    return Start<PointMove>(point);
  }
  if (const CurveHandleTarget* target = mLayout.CurveHandleAt(mPress.x, mPress.y)) {
    const PointRef point{target->track, target->lane, target->point};
    // CurveBend also reads its point from the active lane when it is made.
    mEdit.SetActiveLane(point.track, point.lane);
    mEdit.TellWindow();
    return Start<CurveBend>(point);
  }
  return false;
}

bool PressReader::TakeLane() {
  if (!mLayout.IsOnTimeline(mPress.x)) return false;
  for (int track = 0; track < int(mEdit.tracks.size()); ++track) {
    const SeqTrack& owner = mEdit.tracks[track];
    // A shown track without lanes counts as one row, so a tap there can make its first lane.
    // Hidden lanes count as none.
    const int lanes = owner.lanesShown ? std::max(int(owner.lanes.size()), 1) : 0;
    for (int lane = 0; lane < lanes; ++lane) {
      if (IsOn(mLayout.LaneRect(track, lane))) {
        return Start<AutomationTap>(track, lane);
      }
    }
  }
  return false;
}

// ---- Items

bool PressReader::TakePan() {
  // Over an item the press is left to TakeItem, where mod.S keeps the active item selected.
  return mPress.mod.S && !mLayout.ItemAt(mPress.x, mPress.y) && Start<Pan>();
}

bool PressReader::TakeRowButton() {
  if (const SwitchOnTarget* target = mLayout.SwitchOnAt(mPress.x, mPress.y)) {
    mEdit.SwitchOscOn(target->track);
    return true;
  }
  // The other tools pass all that lies here.
  const CoveredTarget* target = mLayout.CoveredItemsAt(mPress.x, mPress.y);
  if (!target || mEdit.editTool != kToolEdit) return false;
  // The active item matters only if it is on the pressed track; -1 stands for none.
  const int top = mEdit.activeTrack == target->track ? mEdit.activeItem : -1;
  return Start<ItemTap>(ItemRef{target->track, target->Below(top)}, false);
}

bool PressReader::TakeItem() {
  const bool onLength = IsOn(mLayout.lengthHandleRect), onStretch = IsOn(mLayout.stretchHandleRect);
  const ItemTarget* target = mLayout.ItemAt(mPress.x, mPress.y);
  const ItemRef active{mEdit.activeTrack, mEdit.activeItem};
  // The handles belong to the active item and may lie outside every item, so target can be null
  // when this is true.
  const bool onHandle = (onLength || onStretch) && mEdit.editTool == kToolEdit;
  if (!target && !onHandle) return false;
  if (mEdit.editTool == kToolSelect) return Start<SelectSweep>();
  if (mEdit.editTool == kToolErase) return Start<EraseSweep>();
  const ItemRef item = onHandle ? active : ItemRef{target->track, target->item};
  if (mEdit.IsItemSelected(item.track, item.item)) {
    // Taken before hoverLeftEdge is overwritten below. For the active item, the side that was
    // hovered decides which edge a resize moves.
    const bool atLeft = item == active && mView.feedback.hoverLeftEdge;
    const auto edge = atLeft ? ItemDrag::Edge::kLeft : ItemDrag::Edge::kRight;
    const bool onEdge = !onHandle && IsOn(target->edge);
    const bool onBody = !onHandle && !onEdge;
    mView.feedback.hoverLeftEdge = onBody ? mLayout.HasToolsAtLeft(*target, mPress.x) : atLeft;
    PressSelectedItem(item, edge, onEdge);
    return true;
  }
  return Start<ItemTap>(item, mLayout.HasToolsAtLeft(*target, mPress.x));
}

void PressReader::PressSelectedItem(ItemRef item, ItemDrag::Edge edge, bool onEdge) {
  const bool onLength = IsOn(mLayout.lengthHandleRect), onStretch = IsOn(mLayout.stretchHandleRect);
  // The item is looked up again after BeforeEdit. If it is gone, the press still counts as taken,
  // but no gesture starts.
  if (!mEdit.BeforeEdit() || !mEdit.Find(item)) return;
  mEdit.ClearPointState();
  const bool keepsActive = mPress.mod.C || mPress.mod.S;
  // The old active item joins the selection before another becomes active, or it would drop out of
  // the group.
  if (keepsActive && mEdit.ActiveItem()) mEdit.SelectItem(mEdit.activeTrack, mEdit.activeItem);
  mEdit.activeTrack = item.track;
  mEdit.activeItem = item.item;
  mView.FollowActiveItem();

  using Resize = ItemDrag::Resize;
  // The length handle wins over stretching. The item's own edge stretches, and the rest of its
  // body moves it.
  if (onLength) {
    Start<ItemResize>(item, edge, Resize::kLength);
  } else if (onStretch || onEdge) {
    Start<ItemResize>(item, edge, Resize::kStretch);
  } else {
    Start<ItemMove>(item);
  }
  mEdit.TellWindow();
}

void PressReader::StartOnEmptySpace() {
  // The edit tool waits for what the press becomes, while the other tools sweep from here.
  if (mEdit.editTool == kToolEdit) {
    Start<LaneTap>();
  } else {
    mEdit.editTool == kToolSelect ? Start<SelectSweep>() : Start<EraseSweep>();
  }
}

}  // namespace zarvine
