/*
 * Gives the value of a curve drawn through points, and keeps a table of it. Evaluate finds the
 * segment around x and Bend shapes the way along it; RebuildTable samples Evaluate into mTable.
 * The points must be in order of x, as the search is binary, and after any change to them
 * RebuildTable has to run or the table keeps the old curve.
 */
#include "dsp/CustomShape.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

namespace {

// Bends t, 0..1, along a segment.
double Bend(double t, const ShapePoint& start, const ShapePoint& end) {
  const double curve = start.curve;
  if (std::abs(curve) < 0.001) return t;
  if (start.sCurve) {
    // A curve of 1/3 gives a power of 2: t = 0.25 becomes 0.1, while 0.5 stays put.
    const double power = std::exp2(3 * curve);
    const double a = std::pow(t, power), b = std::pow(1 - t, power);
    return a / (a + b);
  }
  // A positive curve bows the segment upwards whichever way it runs, a negative one downwards.
  const double power = std::exp2(4 * std::abs(curve));
  const bool falls = start.y > end.y;
  // With a curve of 0.25 the middle between 0 and 1 lies at 0.75 in both directions.
  return (curve > 0) == falls ? std::pow(t, power) : 1 - std::pow(1 - t, power);
}

}  // namespace

CustomShape::CustomShape(const CustomShape& other) : DrawnShape() { *this = other; }

CustomShape& CustomShape::operator=(const CustomShape& other) {
  points = other.points;
  RebuildTable();
  return *this;
}

void CustomShape::ResetToDefault() {
  points = {{0, 0}, {0.25, 1}, {0.5, 0}, {0.75, -1}, {1, 0}};
  RebuildTable();
}

double CustomShape::Evaluate(double x) const {
  if (points.empty()) return 0;
  const double lastValue = points.back().y;
  // Holds the end of the cycle instead of wrapping to the first point.
  if (x >= 1 && x <= kShapeCycleEnd) return lastValue;
  const double phase = x - std::floor(x);
  // Of several points at one x the last one starts the segment, which makes vertical jumps
  // possible.
  const auto end = std::upper_bound(points.begin(), points.end(), phase,
                                    [](double p, const ShapePoint& point) { return p < point.x; });
  if (end == points.begin() || end == points.end()) return lastValue;
  const ShapePoint& start = end[-1];
  const double length = end->x - start.x;
  // Avoids dividing by the length of a segment that has none.
  const double t = length > 1e-7 ? std::clamp((phase - start.x) / length, 0.0, 1.0) : 0;
  const double bent = Bend(t, start, *end);
  return (1 - bent) * start.y + bent * end->y;
}

void CustomShape::RebuildTable() {
  mTable.Fill([this](double x) { return Evaluate(x); });
}

}  // namespace zarvine
