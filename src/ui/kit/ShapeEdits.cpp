#include "ui/kit/ShapeEdits.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

namespace {

// Points at the same place keep their order: together they are a step.
void Sort(ShapePoints& points) {
  std::stable_sort(points.begin(), points.end(),
                   [](const ShapePoint& a, const ShapePoint& b) { return a.x < b.x; });
}

// The nearest point in reach from `first` on, but for the last ones; the end when there is none.
ShapePoints::iterator FindNear(ShapePoints& points, double x, double reach, size_t ends) {
  auto found = points.end();
  for (size_t i = ends; i + ends < points.size(); ++i) {
    const double distance = std::fabs(points[i].x - x);
    if (distance > reach) continue;
    reach = distance;
    found = points.begin() + ptrdiff_t(i);
  }
  return found;
}

}  // namespace

double SnapPhase(double x) { return std::round(x * 32) / 32; }
double SnapShapeValue(double y) { return std::round(y * 8) / 8; }

ShapePoints Mirrored(const ShapePoints& points) {
  ShapePoints mirrored(points.rbegin(), points.rend());
  const size_t count = points.size();
  for (size_t i = 0; i < count; ++i) {
    ShapePoint& point = mirrored[i];
    point.x = 1 - point.x;
    // A segment belongs to the point where it starts: now that is its other one.
    const bool hasSegment = i + 1 < count;
    point.curve = hasSegment ? points[count - 2 - i].curve : 0;
    point.sCurve = hasSegment && points[count - 2 - i].sCurve;
  }
  return mirrored;
}

bool IsInnerPoint(const ShapePoints& points, int point) {
  return point > 0 && point + 1 < int(points.size());
}

void RemovePoint(ShapePoints& points, int point) {
  if (IsInnerPoint(points, point)) points.erase(points.begin() + point);
}

int AddPoint(ShapePoints& points, double x, double y) {
  // Never before the first or behind the last one.
  const ShapePoint added{std::clamp(x, 0.0, 1.0), std::clamp(y, -1.0, 1.0)};
  if (points.size() < 2) return -1;
  const auto place = std::upper_bound(points.begin() + 1, points.end() - 1, added.x,
                                      [](double at, const ShapePoint& p) { return at < p.x; });
  const auto inserted = points.insert(place, added);
  return int(inserted - points.begin());
}

void DrawPoint(ShapePoints& points, double x, double y) {
  constexpr double kReach = 0.008;
  const auto near = FindNear(points, x, kReach, 1);
  if (near == points.end()) {
    AddPoint(points, x, y);
  } else {
    near->y = std::clamp(y, -1.0, 1.0);
  }
}

void DrawShapeLine(ShapePoints& points, ShapePoint from, ShapePoint to, double bend) {
  constexpr double kAround = 0.002, kEnd = 0.001, kSame = 0.003;
  if (from.x > to.x) std::swap(from, to);
  std::erase_if(points, [&](const ShapePoint& point) {
    return point.x > from.x + kAround && point.x < to.x - kAround && point.x > kEnd &&
           point.x < 1 - kEnd;
  });
  for (const ShapePoint& end : {from, to}) {
    const auto near = FindNear(points, end.x, kSame, 0);
    if (near == points.end()) {
      points.push_back({end.x, end.y, bend});
      Sort(points);
    } else {
      near->y = end.y;
      near->curve = bend;
    }
  }
}

void MovePoint(ShapePoints& points, int index, double x, double y, double apart) {
  if (index < 0 || index >= int(points.size())) return;
  ShapePoint& point = points[size_t(index)];
  point.y = std::clamp(y, -1.0, 1.0);
  if (!IsInnerPoint(points, index)) return;
  const double least = points[size_t(index) - 1].x + apart;
  point.x = std::max(least, std::min(x, points[size_t(index) + 1].x - apart));
}

}  // namespace zarvine
