/*
 * Adds, selects, moves, bends and draws automation points on the active lane. A tap on an empty
 * place adds its point on release, unless movement or holding has turned it into a pan or a
 * selection frame first. The move and the bend start from values saved at the press, while drawing
 * feeds each pointer position to one stroke. Points are known by their index in the lane, so their
 * order must hold while a gesture uses them.
 */
#include "sequencer/gestures/PointGestures.h"

#include <algorithm>
#include <cmath>

#include "sequencer/MidiSeqOverlay.h"
#include "sequencer/gestures/ViewGestures.h"

namespace zarvine {

// ---- AutomationTap

AutomationTap::AutomationTap(MidiSeqOverlay& view, const SeqPress& press, int track, int lane)
    : Gesture(view, press), mTrack(track), mLane(lane) {
  const float beat = Layout().XToBeat(press.x);
  mBeat = std::clamp(press.mod.A ? beat : Snapped(beat), 0.0f, mEdit.lengthBeats);
  mEdit.editCursor = mBeat;
}

Gesture::Next AutomationTap::Drag(float x, float y, const IMouseMod&) {
  if (!IsAway(x, y)) return nullptr;
  // Both successors get the original press, so the pan or frame starts there and not where the
  // pointer is by now.
  if (!IsHeld(kHeldOnEmptySpace)) return std::make_unique<Pan>(mView, mPress);
  return std::make_unique<PointMarquee>(mView, mPress, mTrack, mLane);
}

Gesture::Next AutomationTap::Idle() {
  if (!IsHeld(kHeldOnEmptySpace)) return nullptr;
  return std::make_unique<PointMarquee>(mView, mPress, mTrack, mLane);
}

// The new point changes nothing yet: it lies on the curve.
void AutomationTap::Release(float, float, const IMouseMod&) {
  if (!mEdit.BeforeEdit() || !mEdit.IsTrack(mTrack)) return;
  // A shown track without lanes still has one row to press, see TakeLane. Its first lane is made
  // here.
  if (mEdit.tracks[size_t(mTrack)].lanes.empty()) mEdit.AddAutomationLane(mTrack, false);
  mEdit.SetActiveLane(mTrack, mLane);
  const AutomationLane* lane = mEdit.ActiveLane();
  if (!lane) return;
  AutomationPoint point{mBeat, mEdit.LaneValueAt(mTrack, *lane, mBeat), 0, CurveType::Power};
  // A point's curve shapes the stretch after it, so the new point takes over the bend of the
  // stretch that it splits. With points at 0, 2 and 4, one at 3 copies from 2. Before the first
  // point the defaults stay. Stopping at the first later point relies on their order by beat.
  for (const AutomationPoint& before : lane->points) {
    if (before.beat > mBeat) break;
    point.curve = before.curve;
    point.type = before.type;
  }
  // The selection holds indices, which an insertion would shift.
  mEdit.selectedPoints.clear();
  mEdit.ReplaceOrInsertLanePoint(point);
  mEdit.Edited();
}

// ---- PointMarquee

PointMarquee::PointMarquee(MidiSeqOverlay& view, const SeqPress& press, int track, int lane)
    : Gesture(view, press), mBeat(Layout().XToBeat(press.x)), mRow(press.y + mEdit.zoom.scrollY) {
  mEdit.SetActiveLane(track, lane);
  if (press.mod.C || press.mod.S) mPoints = mEdit.selectedPoints;
}

Gesture::Next PointMarquee::Drag(float x, float y, const IMouseMod&) {
  const AutomationLane* lane = mEdit.ActiveLane();
  if (!lane) return nullptr;
  // The corner is kept as a beat and a scrolled row, so it stays with the content while the view
  // scrolls.
  const float left = Layout().BeatToX(mBeat), top = mRow - mEdit.zoom.scrollY;
  const IRECT frame{std::min(left, x), std::min(top, y), std::max(left, x), std::max(top, y)};
  const IRECT row = Layout().LaneRect(mEdit.activeLaneTrack, mEdit.activeLaneIndex);
  Shown().marquee = frame;
  // Starts again from the earlier selection at each step, so points that the frame has left drop
  // out.
  mEdit.selectedPoints = mPoints;
  for (int i = 0; i < int(lane->points.size()); ++i) {
    const AutomationPoint& point = lane->points[size_t(i)];
    const float at = Layout().BeatToX(point.beat), height = Layout().LaneValueToY(row, point.value);
    if (frame.Contains(at, height)) mEdit.selectedPoints.insert(i);
  }
  mEdit.TellWindow();
  return nullptr;
}

// ---- PointMove

PointMove::PointMove(MidiSeqOverlay& view, const SeqPress& press, PointRef point)
    : Gesture(view, press),
      mPoint(point),
      mDrag(mEdit),
      mBefore(mEdit.ActiveLane()->points[size_t(point.point)]),
      mBeat(Layout().XToBeat(press.x)),
      mRow(press.y + mEdit.zoom.scrollY) {
  mEdit.editCursor = mBefore.beat;
  Shown().point = point;
}

Gesture::Next PointMove::Drag(float x, float y, const IMouseMod& mod) {
  if (!HasBegun(x, y)) return nullptr;
  const float beat = mBefore.beat + Layout().XToBeat(x) - mBeat;
  const float height = std::max(Layout().LaneHeight() - Layout().ScaleUI(8), 1.0f);
  // Upward movement as a share of the usable lane height: 10 units in a lane with 40 usable ones
  // give 0.25.
  const float up = (mRow - mEdit.zoom.scrollY - y) / height;
  // The target beat is snapped, not the distance, so a point off the grid lands on it.
  mDrag.Move(mEdit, (mod.A ? beat : Snapped(beat)) - mBefore.beat, up);
  Shown().point = mPoint;
  mEdit.TellWindow();
  return nullptr;
}

void PointMove::Cancel() {
  if (!HasBegun()) return;
  // Sorting waits for the end, since it can change the indices that the drag works with.
  mEdit.SortActiveLanePoints();
  mEdit.Edited();
}

// ---- CurveBend

CurveBend::CurveBend(MidiSeqOverlay& view, const SeqPress& press, PointRef point)
    : Gesture(view, press),
      mPoint(point),
      mBefore(mEdit.ActiveLane()->points[size_t(point.point)].curve) {
  Shown().curve = point;
}

// Up bends up, whether the curve rises or falls.
Gesture::Next CurveBend::Drag(float, float y, const IMouseMod& mod) {
  AutomationLane* lane = mEdit.ActiveLane();
  const size_t index = size_t(mPoint.point);
  // The last point has no stretch after it to bend.
  if (!lane || index + 1 >= lane->points.size()) return nullptr;
  AutomationPoint& point = lane->points[index];
  const float perUnit = mod.S ? 0.005f : 0.015f;
  // The sign turns with the slope. From 0, 20 units up give -0.3 on a rising or level stretch and
  // 0.3 on a falling one; with mod.S a third of that.
  const float side = lane->points[index + 1].value >= point.value ? -1.0f : 1.0f;
  point.curve = std::clamp(mBefore + (mPress.y - y) * side * perUnit, -1.0f, 1.0f);
  if (point.type == CurveType::Linear) point.type = CurveType::Power;
  mEdit.TellWindow();
  return nullptr;
}

// ---- CurveDrawing

CurveDrawing::CurveDrawing(MidiSeqOverlay& view, const SeqPress& press)
    : Gesture(view, press),
      mStroke(std::max(Layout().ScaleUI(3) / Layout().PixelsPerBeat(), 0.001f)) {
  // The press itself draws the first spot. The stroke was given 3 scaled units in beats: at scale
  // 1 and 30 pixels per beat, 0.1.
  Drag(press.x, press.y, press.mod);
}

Gesture::Next CurveDrawing::Drag(float x, float y, const IMouseMod&) {
  const IRECT row = Layout().LaneRect(mEdit.activeLaneTrack, mEdit.activeLaneIndex);
  mStroke.DrawTo(mEdit, Layout().XToBeat(x), Layout().LaneYToValue(row, y));
  mEdit.TellWindow();
  return nullptr;
}

}  // namespace zarvine
