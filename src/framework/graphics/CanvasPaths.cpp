// Lines, arcs and free paths of the canvas.
#include <algorithm>
#include <cmath>

#include "framework/graphics/Canvas.h"

namespace iplug::igraphics {

namespace {

constexpr float kRadians = 0.01745329f;
constexpr float kFlatness = 0.1f;  // pixels between a curve and the lines that stand for it

// How many lines stand for a curve whose control points bend by `bend` pixels.
int CurveSteps(float bend) {
  // Lines over n equal steps stray from a cubic by at most 0.75 * bend / n², which is solved for n
  // here. A bend of 12 pixels gives the root of 90, so 10 lines; a straight curve gets 1.
  return std::clamp(int(std::ceil(std::sqrt(bend * 0.75f / kFlatness))), 1, 200);
}

// The second difference: zero when `b` lies midway between its neighbours, growing as it moves
// away.
float Bend(PixelPoint a, PixelPoint b, PixelPoint c) {
  return std::hypot(a.x - 2 * b.x + c.x, a.y - 2 * b.y + c.y);
}

// Around an arc with butt ends, from the circle's centre.
IRECT BoxOfArc(float radius, float from, float to, float thickness) {
  const float outer = radius + thickness / 2, inner = std::max(radius - thickness / 2, 0.0f);
  if (to - from >= 360) return {-outer, -outer, outer, outer};
  constexpr float kSoftEnd = 0.5f;
  // Starts inside out, so that the first point reached sets all four sides.
  IRECT box{outer, outer, -outer, -outer};
  const auto reach = [&](float degrees, float distance, float margin) {
    const float x = std::sin(degrees * kRadians) * distance;
    const float y = -std::cos(degrees * kRadians) * distance;
    box = {std::min(box.L, x - margin), std::min(box.T, y - margin), std::max(box.R, x + margin),
           std::max(box.B, y + margin)};
  };
  // The inner corners count as well: on a short arc they are what lies nearest the centre. The
  // margin leaves room for the soft edge of the cut ends.
  for (const float end : {from, to}) {
    reach(end, inner, kSoftEnd);
    reach(end, outer, kSoftEnd);
  }
  // Between its ends an arc reaches furthest at multiples of 90 degrees. From 30 to 200 these are
  // 90 and 180; 270 is past the end.
  for (float side = std::ceil(from / 90) * 90; side < to; side += 90) reach(side, outer, 0);
  return box;
}

}  // namespace

void Canvas::Path::Clear() {
  points.clear();
  contours.clear();
}

// Starts a contour even right after another MoveTo. Contours refer to points by index, so `points`
// may grow freely.
void Canvas::Path::MoveTo(PixelPoint point) {
  contours.push_back({uint32_t(points.size()), 1, false});
  points.push_back(point);
}

void Canvas::Path::LineTo(PixelPoint point) {
  // Without a start the first point becomes the start, which lets ArcTo begin an empty path.
  if (contours.empty()) {
    MoveTo(point);
    return;
  }
  // A closed contour must not grow, so a new one begins where the closed one started. MoveTo takes
  // the point by value, so it survives the growing of `points`.
  if (contours.back().closed) MoveTo(points[contours.back().first]);
  points.push_back(point);
  ++contours.back().count;
}

// Only sets the flag; the first point isn't added again.
void Canvas::Path::Close() {
  if (!contours.empty()) contours.back().closed = true;
}

void Canvas::PathClear() { mTarget.path.Clear(); }
// Points are mapped as they come in, so a later transform doesn't move them. Stroke width and
// gradient, however, follow the transform in force when the path is painted.
void Canvas::PathMoveTo(float x, float y) { mTarget.path.MoveTo(mTarget.transform.Map(x, y)); }
void Canvas::PathLineTo(float x, float y) { mTarget.path.LineTo(mTarget.transform.Map(x, y)); }
void Canvas::PathClose() { mTarget.path.Close(); }

void Canvas::PathCubicTo(float x1, float y1, float x2, float y2, float x, float y) {
  Path& path = mTarget.path;
  const PixelPoint b = mTarget.transform.Map(x1, y1), c = mTarget.transform.Map(x2, y2);
  const PixelPoint d = mTarget.transform.Map(x, y);
  // With no current point the first control point serves as the start.
  if (path.contours.empty()) path.MoveTo(b);
  if (path.contours.back().closed) path.MoveTo(path.points[path.contours.back().first]);
  // A copy, because LineTo below appends to the same vector.
  const PixelPoint a = path.points.back();
  // Measured in pixels after mapping, so a curve drawn larger gets more lines.
  const int steps = CurveSteps(std::max(Bend(a, b, c), Bend(b, c, d)));
  // Starts at 1 since `a` is already in the path. At the last step t is 1, the other weights
  // vanish and the curve ends on `d`.
  for (int i = 1; i <= steps; ++i) {
    const float t = float(i) / float(steps), s = 1 - t;
    const float ka = s * s * s, kb = 3 * s * s * t, kc = 3 * s * t * t, kd = t * t * t;
    path.LineTo(
        {ka * a.x + kb * b.x + kc * c.x + kd * d.x, ka * a.y + kb * b.y + kc * c.y + kd * d.y});
  }
}

void Canvas::PathRect(const IRECT& r) { RoundRectTo(mTarget.path, r, 0); }

void Canvas::PathCircle(float x, float y, float radius) {
  if (!(radius > 0)) return;
  // Opens a contour of its own; otherwise ArcTo would draw a line from the previous one to the
  // circle.
  mTarget.path.MoveTo(mTarget.transform.Map(x, y - radius));
  ArcTo(mTarget.path, x, y, radius, 0, 360);
  mTarget.path.Close();
}

void Canvas::ArcTo(Path& path, float x, float y, float radius, float from, float to) const {
  const float pixels = radius * mTarget.transform.Size();
  // The bow over one step is radius * (1 - cos(half the step)).
  const float step = 2 * std::acos(1 - std::min(kFlatness / std::max(pixels, kFlatness), 1.0f));
  const int steps = std::clamp(int(std::ceil((to - from) * kRadians / step)), 1, 400);
  // Includes the arc's start, so the path gets a straight line from where it stood to there.
  // RoundRectTo gets its sides this way.
  for (int i = 0; i <= steps; ++i) {
    const float angle = (from + (to - from) * float(i) / float(steps)) * kRadians;
    path.LineTo(mTarget.transform.Map(x + radius * std::sin(angle), y - radius * std::cos(angle)));
  }
}

// Goes clockwise in layout units. It doesn't limit `radius`; AddRoundRect clamps it to half the
// shorter side beforehand.
void Canvas::RoundRectTo(Path& path, const IRECT& r, float radius) const {
  const Placement& t = mTarget.transform;
  if (radius <= 0) {
    path.MoveTo(t.Map(r.L, r.T));
    path.LineTo(t.Map(r.R, r.T));
    path.LineTo(t.Map(r.R, r.B));
    path.LineTo(t.Map(r.L, r.B));
  } else {
    path.MoveTo(t.Map(r.L + radius, r.T));
    ArcTo(path, r.R - radius, r.T + radius, radius, 0, 90);
    ArcTo(path, r.R - radius, r.B - radius, radius, 90, 180);
    ArcTo(path, r.L + radius, r.B - radius, radius, 180, 270);
    ArcTo(path, r.L + radius, r.T + radius, radius, 270, 360);
  }
  path.Close();
}

// The path is emptied even if nothing was recorded, so the next path starts afresh.
void Canvas::PathFill(const IColor& colour, FillRule rule, float weight) {
  Command command;
  command.shape = Command::Shape::Area;
  if (rule == FillRule::EvenOdd) command.style = Command::kEvenOdd;
  AddPath(command, mTarget.path, colour, 0, weight);
  PathClear();
}

void Canvas::PathStroke(const IColor& colour, float width, StrokeStyle style, float weight) {
  // Between many points a curve bends too little for its joins to show, and joining by distance is
  // far faster.
  constexpr size_t kPointsOfACurve = 64;
  const Path& path = mTarget.path;
  // Decides between Stroke and Outline. Only Outline gets room for pointed joins in AddPath, so a
  // path of more than 64 points loses its miters.
  const bool byDistance = style.join == LineJoin::Round || path.points.size() > kPointsOfACurve;
  Command command;
  command.shape = byDistance ? Command::Shape::Stroke : Command::Shape::Outline;
  if (style.cap == LineCap::Round) command.style = Command::kRoundCaps;
  float pixels = width * mTarget.transform.Size();
  // A curve 0.25 pixels wide is drawn 1 pixel wide, while a single line of two points keeps its
  // true width. Widths of 0 or less pass unchanged and are refused by AddPath.
  if (pixels > 0 && path.points.size() > 2) pixels = std::max(pixels, 1.0f);  // else it fades away
  AddPath(command, path, colour, pixels, weight);
  // Has to come after AddPath, as `path` refers to the very path that is emptied.
  PathClear();
}

void Canvas::PathFillRadial(float x, float y, float radius,
                            std::initializer_list<GradientStop> stops, float weight) {
  // The list is used here before Begin could test it, so it needs its own check.
  if (mTarget.list && radius > 0 && stops.size() > 0) {
    // Maps window pixels to a space where the circle has its centre at 0 and radius 1, so the
    // distance from the centre compares directly with the stops' offsets.
    RadialFill fill{mTarget.transform.After({radius, radius, x, y}).Inverse(), {}};
    for (const GradientStop& stop : stops) fill.stops.push_back({stop.offset, Pack(stop.colour)});
    Command command;
    command.shape = Command::Shape::Area;
    command.fill = Command::Fill::Radial;
    // Read before the push, so it is the index of the new entry.
    command.fillIndex = uint32_t(mTarget.list->radials.size());
    mTarget.list->radials.push_back(std::move(fill));
    // The stops carry the colours; IColor{} only brings `weight` into the command's alpha.
    AddPath(command, mTarget.path, IColor{}, 0, weight);
  }
  PathClear();
}

void Canvas::FillTriangle(const IColor& colour, float x1, float y1, float x2, float y2, float x3,
                          float y3, float weight) {
  AddPath({.shape = Command::Shape::Area}, Triangle(x1, y1, x2, y2, x3, y3), colour, 0, weight);
}

void Canvas::DrawTriangle(const IColor& colour, float x1, float y1, float x2, float y2, float x3,
                          float y3, float thickness, float weight) {
  if (!(thickness > 0)) return;
  AddPath({.shape = Command::Shape::Outline}, Triangle(x1, y1, x2, y2, x3, y3), colour,
          thickness * mTarget.transform.Size(), weight);
}

Canvas::Path Canvas::Triangle(float x1, float y1, float x2, float y2, float x3, float y3) const {
  Path path;
  path.MoveTo(mTarget.transform.Map(x1, y1));
  path.LineTo(mTarget.transform.Map(x2, y2));
  path.LineTo(mTarget.transform.Map(x3, y3));
  path.Close();
  return path;
}

void Canvas::DrawArc(const IColor& colour, float x, float y, float radius, float from, float to,
                     float thickness, float weight) {
  // Angles may come in either order; equal ones draw nothing.
  if (from > to) std::swap(from, to);
  if (!(radius > 0 && thickness > 0 && from < to)) return;
  const Placement& t = mTarget.transform;
  // Under such a scale the arc is no longer part of a circle, so it is recorded as lines.
  if (!t.KeepsShape()) {
    Path path;
    ArcTo(path, x, y, radius, from, to);
    AddPath({.shape = Command::Shape::Stroke}, path, colour, thickness * t.Size(), weight);
    return;
  }
  const PixelPoint centre = t.Map(x, y);
  const float cx = Snap(centre.x), cy = Snap(centre.y), r = Snap(radius * t.scaleX);
  const float width = Snap(thickness * t.scaleX);
  // Made from the snapped lengths, the same ones that go into the geometry, so box and shape
  // agree.
  const IRECT box = BoxOfArc(r, from, to, width);
  Command command;
  command.shape = Command::Shape::Arc;
  if (!Begin(command, colour, weight, cx + box.L, cy + box.T, cx + box.R, cy + box.B)) return;
  // Comes before the centre is made relative to the box, whose corner may move here.
  CutMask(command);
  const float geometry[] = {
      cx - float(command.box.left), cy - float(command.box.top), r, from, to, width};
  std::copy(std::begin(geometry), std::end(geometry), command.geometry);
  Record(command);
}

void Canvas::DrawLine(const IColor& colour, float x1, float y1, float x2, float y2, float thickness,
                      float weight) {
  if (!(thickness > 0)) return;
  const float half = thickness / 2;
  // Upright and level lines become rectangles, which need neither path nor mask. From (10, 5) to
  // (50, 5) with thickness 2 the rectangle spans 10 to 50 and 4 to 6, with no extra length at the
  // ends. If both points are the same it has no height, and FillRect drops it.
  if (x1 == x2 || y1 == y2) {
    const IRECT line{std::min(x1, x2), std::min(y1, y2), std::max(x1, x2), std::max(y1, y2)};
    FillRect(colour, x1 == x2 ? line.Grow(half, 0) : line.Grow(0, half), weight);
    return;
  }
  Path path;
  path.MoveTo(mTarget.transform.Map(x1, y1));
  path.LineTo(mTarget.transform.Map(x2, y2));
  AddPath({.shape = Command::Shape::Stroke}, path, colour, thickness * mTarget.transform.Size(),
          weight);
}

void Canvas::DrawDottedLine(const IColor& colour, float x1, float y1, float x2, float y2,
                            float thickness, float dash, float weight) {
  const float length = std::hypot(x2 - x1, y2 - y1);
  constexpr float kMostDashes = 20000;
  // The limit bounds the number of contours to about 10000 and keeps `dash` large enough against
  // `at` for the float sum to advance.
  if (!(thickness > 0 && dash > 0 && length > 0 && length / dash < kMostDashes)) return;
  Path path;
  // Each dash is a contour of its own in a single command. Length 9 with dash 2 gives 0 to 2, 4 to
  // 6 and 8 to 9, the last one shortened by min.
  for (float at = 0; at < length; at += 2 * dash) {
    const float from = at / length, to = std::min(at + dash, length) / length;
    path.MoveTo(mTarget.transform.Map(x1 + (x2 - x1) * from, y1 + (y2 - y1) * from));
    path.LineTo(mTarget.transform.Map(x1 + (x2 - x1) * to, y1 + (y2 - y1) * to));
  }
  AddPath({.shape = Command::Shape::Stroke}, path, colour, thickness * mTarget.transform.Size(),
          weight);
}

// Points of `path` and the thickness are pixels of the window.
void Canvas::AddPath(Command command, const Path& path, const IColor& colour, float thickness,
                     float weight) {
  const bool stroke = command.shape != Command::Shape::Area;
  // Area callers pass thickness 0, so only strokes are refused for it.
  if (path.points.size() < 2 || (stroke && !(thickness > 0))) return;
  float left = path.points[0].x, right = left, top = path.points[0].y, bottom = top;
  for (const PixelPoint& p : path.points) {
    left = std::min(left, p.x);
    right = std::max(right, p.x);
    top = std::min(top, p.y);
    bottom = std::max(bottom, p.y);
  }
  // A pointed join reaches out at most as far as the miter limit allows.
  const float reach = thickness / 2 * (command.shape == Command::Shape::Outline ? kMiterLimit : 1);
  // Nothing has been added to the list yet, so a refused path leaves no points behind.
  if (!Begin(command, colour, weight, left - reach, top - reach, right + reach, bottom + reach))
    return;
  CutMask(command);

  CommandList& list = *mTarget.list;
  command.geometry[0] = Snap(thickness);
  command.first = uint32_t(list.contours.size());
  command.count = uint32_t(path.contours.size());
  // Taken before the points are added: with 30 points in the list, a contour that starts at 4 in
  // the path starts at 34 there.
  const auto firstPoint = uint32_t(list.points.size());
  for (const Contour& contour : path.contours)
    list.contours.push_back({firstPoint + contour.first, contour.count, contour.closed});
  const float x = float(command.box.left), y = float(command.box.top);
  // Relative to the box's corner, so that a path moved by whole pixels can yield the same maskKey.
  // The points have to be in the list before Record, which hashes them from there.
  for (const PixelPoint& p : path.points) list.points.push_back({Snap(p.x - x), Snap(p.y - y)});
  Record(command);
}

}  // namespace iplug::igraphics
