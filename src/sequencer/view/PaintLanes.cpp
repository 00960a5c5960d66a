// Automation below its track.
#include <cmath>

#include "framework/os/Text.h"
#include "plugin/Zarvine.h"
#include "sequencer/view/SeqPainter.h"

namespace zarvine {

namespace {

// Paints the automation lanes under one track: DrawLanes does the box, header, grid and curve of
// the lanes in view, and DrawLaneValues adds the value each of them has at the playhead. Positions
// come from `at`, the points and the selection from `edit`, and what is being dragged from
// `feedback`. Inside a lane the order is curve, then grips, then points, so that later ones cover
// earlier ones.
constexpr float kPointReach = 12;  // how far a marker reaches into the view from outside

// The bend between two points belongs to the earlier one, so `from` alone is handed to Shape. If
// Shape gives 0.25, going from 0.2 to 0.6 yields 0.3. DrawCurve and DrawCurveHandles share this,
// which keeps a grip on its line.
float ValueBetween(const AutomationPoint& from, const AutomationPoint& to, float share) {
  return from.value + (to.value - from.value) * AutomationCurve::Shape(from, share);
}

}  // namespace

void SeqPainter::DrawLanes(int track) {
  const SeqTrack& shown = TrackOf(track);
  const IRECT seen = at.ContentRectBelowRuler();
  const int count = int(shown.lanes.size());
  // A track without lanes still gets one turn, as lane 0, so that its header is painted. DrawLane
  // has to be skipped in that turn, as there is no lanes[0] to read.
  for (int lane = 0; lane < std::max(count, 1); ++lane) {
    const IRECT r = at.LaneRect(track, lane);
    if (r.T >= seen.B || r.B <= seen.T) continue;
    // The turn before left the clip on its own lane, which would cut off this header.
    Clip(seen);
    DrawLaneHeader(track, lane, {at.contentRect.L, r.T, r.L, r.B});
    DrawBox(r, {255, 10, 13, 20}, {255, 28, 34, 48});
    Clip(r.Intersect(seen));
    DrawTimelineGrid(r);
    g.DrawLine({255, 25, 32, 45}, r.L, r.CentreY(), r.R, r.CentreY(), 1);
    if (lane < count) DrawLane(track, lane, r);
  }
}

// ---- Headers

void SeqPainter::DrawSmallButton(const IRECT& r, const char* label, const IColor& fill,
                                 const IColor& outline) {
  DrawBox(r, fill, outline, 1.2f);
  g.DrawText(Text(16), label, r);
}

void SeqPainter::DrawLaneHeader(int track, int lane, const IRECT& header) {
  const SeqTrack& shown = TrackOf(track);
  const IColor addFill{255, 26, 34, 50}, addOutline{255, 60, 75, 105};
  DrawBox(header, {255, 14, 18, 28}, {255, 38, 46, 66});
  g.FillRect(shown.colour, {header.L, header.T, header.L + at.ScaleUI(3.5f), header.B});
  const float left = header.L + at.ScaleUI(8);
  // Has to return before `lanes` is indexed below, since DrawLanes also calls this for a track
  // that has none.
  if (shown.lanes.empty()) {
    IText style = Text(13, {255, 120, 130, 150});
    style.font = "Roboto-Regular";
    style.align = Align::Left;
    g.DrawText(style, "No Envelopes", {left, header.T, header.R - at.ScaleUI(32), header.B});
    const float y = header.CentreY(), half = at.ScaleUI(11);
    DrawSmallButton({header.R - at.ScaleUI(28), y - half, header.R - at.ScaleUI(2), y + half}, "+",
                    addFill, addOutline);
    return;
  }
  const AutomationLane& curve = shown.lanes[size_t(lane)];
  const IRECT close = at.TrackCloseButtonRect(header);
  const IRECT name{left, close.T, header.R - at.ScaleUI(58), close.B};
  DrawBox(name, {255, 24, 30, 44}, {255, 52, 64, 90}, 1.2f);
  DrawFittedLabel(edit.LaneName(curve), name, 12, Align::Centre, 2);
  DrawSmallButton(close.Move(-at.ScaleUI(28), 0), "+", addFill, addOutline);
  DrawSmallButton(close, "x", {255, 38, 24, 30}, {255, 80, 50, 60});
  const bool isActive = track == edit.activeLaneTrack && lane == edit.activeLaneIndex;
  const std::string label = CurveLabel(track, lane);
  DrawToolbarButton(at.LaneButtonRect(header, false), label.empty() ? "CURVE" : label,
                    !label.empty());
  DrawToolbarButton(at.LaneButtonRect(header, true), "DRAW", isActive && edit.laneDrawMode);
}

std::string SeqPainter::CurveLabel(int track, int lane) const {
  if (track != edit.activeLaneTrack || lane != edit.activeLaneIndex) return "";
  // Indexed by the number of the CurveType, so the order has to match the enum and a new type
  // needs a name here.
  static const char* const kNames[] = {"LINEAR", "POWER", "BEZIER", "INSTANT"};
  const std::vector<AutomationPoint>& points = TrackOf(track).lanes[size_t(lane)].points;
  const char* name = nullptr;
  for (int i : edit.selectedPoints) {
    // Selected indices may lie outside this lane's points and are passed over.
    if (i < 0 || i >= int(points.size())) continue;
    const char* its = kNames[int(AutomationCurve::EffectiveType(points[size_t(i)]))];
    // Comparing pointers is enough because both come from kNames. A LINEAR and a POWER point give
    // MIXED; two POWER points give "CURVE: POWER".
    if (name && name != its) return "CURVE: MIXED";
    name = its;
  }
  return name ? std::string("CURVE: ") + name : "";
}

// ---- Curves

void SeqPainter::DrawLane(int track, int lane, const IRECT& r) {
  const AutomationLane& curve = TrackOf(track).lanes[size_t(lane)];
  const IColor colour = TrackOf(track).colour;
  if (track == edit.activeLaneTrack && lane == edit.activeLaneIndex) {
    const float x = at.BeatToX(std::max(edit.editCursor, 0.0f));
    g.DrawLine({170, 255, 185, 70}, x, r.T, x, r.B, 1);
  }

  // Where a value that goes both ways is 0.
  const iplug::IParam* param = edit.plugin.GetParam(curve.target);
  // Needs a range that truly crosses zero: 0 to 1 gets no line, while -12 to 24 on a linear scale
  // gets one at a third of the range. Pitch bend without such a range takes the middle, 0.5.
  const bool bothWays = param && param->Min() < 0 && param->Max() > 0;
  if (bothWays || curve.target == kPitchBendTarget) {
    const float y = at.LaneValueToY(r, bothWays ? float(param->Normalize(0)) : 0.5f);
    g.DrawLine({180, 110, 140, 170}, r.L, y, r.R, y, 1.2f);
    IText style = Text(10);
    style.font = "Roboto-Regular";
    g.DrawText(style, "0", {r.L + at.ScaleUI(3), y - at.ScaleUI(14), r.L + at.ScaleUI(18), y});
  }
  // Without points the lane has no curve, so its value at beat 0 is drawn as a fainter flat line.
  // The return also protects DrawCurve, which calls front() and back() and must not get an empty
  // lane.
  if (curve.points.empty()) {
    const float y = at.LaneValueToY(r, edit.LaneValueAt(track, curve, 0));
    g.DrawLine(colour.WithAlpha(120), r.L, y, r.R, y, 1.5f);
    return;
  }
  DrawCurve(curve, r, colour);
  DrawCurveHandles(track, lane, r);
  DrawPoints(track, lane, r);
}

void SeqPainter::DrawCurve(const AutomationLane& lane, const IRECT& r, const IColor& colour) {
  constexpr float kStraight = 0.01f;
  const SeqGeometry::PointRange range = at.LaneVisibleRange(lane);
  const auto x = [&](const AutomationPoint& point) { return at.BeatToX(point.beat); };
  const auto y = [&](float value) { return at.LaneValueToY(r, value); };
  const AutomationPoint &first = lane.points.front(), &last = lane.points.back();
  const float begin = std::max(at.BeatToX(0), r.L - kPointReach);
  const float end = std::min(at.BeatToX(edit.lengthBeats), r.R + kPointReach);

  const AutomationPoint& start = lane.points[size_t(range.first)];
  // With point 0 in range the path begins at the left limit, or at the point itself if that lies
  // farther left, and runs flat to it. Otherwise it begins on the first point in range, and the
  // next line adds no length.
  g.PathMoveTo(range.first == 0 ? std::min(begin, x(first)) : x(start), y(start.value));
  g.PathLineTo(x(start), y(start.value));
  for (int i = range.first; i + 1 < range.end; ++i) {
    const AutomationPoint &point = lane.points[size_t(i)], &next = lane.points[size_t(i) + 1];
    const float width = x(next) - x(point);
    const CurveType type = AutomationCurve::EffectiveType(point);
    // Holds the old value up to the next point; the line that ends the loop body then adds the
    // vertical jump.
    if (type == CurveType::Instant) {
      g.PathLineTo(x(next), y(point.value));
    } else if (type == CurveType::Bezier ||
               (type == CurveType::Power && std::fabs(point.curve) > kStraight)) {
      // About one piece per 4 units: if those are 4 pixels, a gap of 50 gives 13 pieces, so j runs
      // from 1 to 12 and the end of the loop body reaches the next point. Two points on one beat
      // have width 0, which the clamp turns into 1 piece with no inner steps.
      const int pieces = std::clamp(int(std::ceil(width / at.ScaleUI(4))), 1, 64);
      for (int j = 1; j < pieces; ++j) {
        const float share = float(j) / float(pieces);
        g.PathLineTo(x(point) + width * share, y(ValueBetween(point, next, share)));
      }
    }
    g.PathLineTo(x(next), y(next.value));
  }
  if (range.end == int(lane.points.size()) && x(last) < end) g.PathLineTo(end, y(last.value));
  g.PathStroke(colour, 2.5f, {.join = LineJoin::Round});
}

void SeqPainter::DrawCurveHandles(int track, int lane, const IRECT& r) {
  const std::vector<AutomationPoint>& points = TrackOf(track).lanes[size_t(lane)].points;
  const SeqGeometry::PointRange range = at.LaneVisibleRange(TrackOf(track).lanes[size_t(lane)]);
  for (int i = range.first; i + 1 < range.end; ++i) {
    const AutomationPoint &point = points[size_t(i)], &next = points[size_t(i) + 1];
    const float left = at.BeatToX(point.beat), right = at.BeatToX(next.beat);
    const float x = (left + right) / 2;
    // A gap under 16 units has no room for the grip, which is 22 wide, and an Instant point has no
    // bend to pull.
    if (right - left < at.ScaleUI(16) || point.type == CurveType::Instant ||
        x < r.L - kPointReach || x > r.R + kPointReach) {
      continue;
    }
    const float y = at.LaneValueToY(r, ValueBetween(point, next, 0.5f));
    const IRECT grip = IRECT{x, y, x, y}.Grow(at.ScaleUI(11), at.ScaleUI(9));
    if (feedback.drag.curve == PointRef{track, lane, i}) {
      DrawRoundBox(grip, {255, 230, 140, 30}, {255, 255, 220, 100}, 3, 2);
      const IRECT box{x - at.ScaleUI(32), grip.T - at.ScaleUI(18), x + at.ScaleUI(32),
                      grip.T - at.ScaleUI(2)};
      DrawRoundBox(box, {240, 15, 20, 30}, {255, 255, 210, 100}, 3, 1.2f);
      const char* sign = point.curve < 0 ? "" : "+";
      g.DrawText(Text(10), std::string("CRV: ") + sign + iplug::FormatFixed(point.curve, 2), box);
    } else if (std::fabs(point.curve) > 0.01f) {
      DrawRoundBox(grip, {255, 45, 65, 95}, {255, 120, 190, 255}, 3, 1.2f);
    } else {
      DrawRoundBox(grip, {255, 26, 32, 46}, {255, 70, 85, 115}, 3, 1.2f);
    }
    g.DrawText(Text(11), "~", grip);
  }
}

// Points that lie on one another are drawn once.
void SeqPainter::DrawPoints(int track, int lane, const IRECT& r) {
  const AutomationLane& curve = TrackOf(track).lanes[size_t(lane)];
  const IColor colour = TrackOf(track).colour;
  const SeqGeometry::PointRange range = at.LaneVisibleRange(curve);
  // The lane is divided into small cells, and a cell takes one unselected and one selected point,
  // so a dense lane does not cost a set of circles for each point.
  const float cell = at.ScaleUIAtLeast(4, 3), radius = at.ScaleUI(8.5f);
  const int columns = int(std::ceil((r.Width() + 2 * kPointReach) / cell)) + 1;
  const int rows = int(std::ceil(r.Height() / cell)) + 1;
  std::vector<uint8_t> taken(size_t(columns * rows));  // bit 0 by others, bit 1 by selected ones
  for (int i = range.first; i < range.end; ++i) {
    const AutomationPoint& point = curve.points[size_t(i)];
    const float x = at.BeatToX(point.beat), y = at.LaneValueToY(r, point.value);
    if (x < r.L - kPointReach || x > r.R + kPointReach) continue;
    const bool selected = edit.IsPointSelected(track, lane, i);
    const bool dragged = feedback.drag.point == PointRef{track, lane, i};
    // Shifted by the reach so that a point 12 to the left of the lane falls in column 0; the
    // clamps keep the index within `taken` at the far edges.
    const int column = std::clamp(int((x - r.L + kPointReach) / cell), 0, columns - 1);
    const int row = std::clamp(int((y - r.T) / cell), 0, rows - 1);
    uint8_t& marks = taken[size_t(row * columns + column)];
    const uint8_t mark = selected ? 2 : 1;
    // The first point of its kind in a cell wins. A selected one has its own bit, so it still
    // shows over an unselected one, and the dragged one is drawn regardless.
    if ((marks & mark) && !dragged) continue;
    marks |= mark;

    if (selected) g.DrawCircle(kSeqWhite, x, y, radius + at.ScaleUI(3), 2);
    if (dragged) {
      const IRECT box{x - at.ScaleUI(45), y - at.ScaleUI(29), x + at.ScaleUI(45),
                      y - at.ScaleUI(10)};
      g.FillRect({245, 15, 20, 30}, box);
      IText style = Text(11);
      style.font = "Roboto-Regular";
      g.DrawText(style, edit.FormatLaneValue(curve.target, point.value), box);
      g.FillCircle({80, 255, 255, 255}, x, y, radius + at.ScaleUI(4));
    }
    g.FillCircle(kSeqWhite, x, y, radius);
    g.DrawCircle(dragged ? kSeqWhite : colour, x, y, radius, dragged ? 2.5f : 2);
    g.FillCircle(colour, x, y, 0.45f * radius);
  }
}

// ---- What they are at the playhead

void SeqPainter::DrawLaneValues(int track) {
  const IRECT seen = at.ContentRectBelowRuler();
  for (int lane = 0; lane < int(TrackOf(track).lanes.size()); ++lane) {
    const AutomationLane& curve = TrackOf(track).lanes[size_t(lane)];
    const IRECT r = at.LaneRect(track, lane);
    if (!r.Intersects(seen)) continue;
    const float value = edit.LaneValueAt(track, curve, edit.cursorBeat);
    Clip(seen);
    IText style = Text(11, {255, 150, 180, 215});
    style.font = "Roboto-Regular";
    style.align = Align::Left;
    g.DrawText(style, edit.FormatLaneValue(curve.target, value),
               {at.contentRect.L + at.ScaleUI(8), r.T + at.ScaleUI(25), r.L - at.ScaleUI(8),
                r.T + at.ScaleUI(46)});
    const float x = at.BeatToX(edit.cursorBeat), y = at.LaneValueToY(r, value);
    // The text is drawn by now; only the dot depends on there being points and on the playhead
    // being within the lane's width.
    if (curve.points.empty() || x < r.L || x > r.R) continue;
    Clip(r.Intersect(seen));
    g.FillCircle(kSeqPlayhead, x, y, at.ScaleUI(5));
    g.DrawCircle(kSeqWhite, x, y, at.ScaleUI(5), 1.2f);
  }
}

}  // namespace zarvine
