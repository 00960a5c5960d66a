/*
 * Turns the drawn points into one cycle of a wave. Evaluate takes the fraction of x as the phase,
 * finds the segment around it and blends the heights of its two ends by Bend. RebuildTable does
 * this for the whole table, so it has to follow each change of the points.
 */
#include "fxedition/engine/CustomShape.h"

#include <algorithm>
#include <cmath>

namespace fxedition {

namespace {

// The raised cosine, from 0 to 1.
double SoftStep(double u) { return (1 - std::cos(M_PI * u)) / 2; }

// How far the curve has come from one point to the next at u, 0..1.
double Bend(double u, double curve) {
  // At curve -1 the soft part drops out and u alone is left; both branches meet in the soft S at
  // curve 0.
  const double soft = SoftStep(u);
  if (curve <= 0) return -curve * u + (curve + 1) * soft;
  const double steep = soft < 0.5 ? 2 * soft * soft : 1 - 2 * (1 - soft) * (1 - soft);
  return (1 - curve) * soft + curve * steep;
}

}  // namespace

void CustomShape::ResetToSine() { SetPoints({{0, 0}, {0.25, 1}, {0.5, 0}, {0.75, -1}, {1, 0}}); }

void CustomShape::RebuildTable() {
  mTable.Fill([this](double x) { return Evaluate(x); });
}

double CustomShape::Evaluate(double x) const {
  if (points.empty()) return 0;
  const double phase = x - std::floor(x);
  // Needs points sorted by x. Of points at the same x the last begins the segment, which makes a
  // jump.
  const auto end = std::upper_bound(points.begin(), points.end(), phase,
                                    [](double p, const ShapePoint& point) { return p < point.x; });
  if (end == points.end()) return points.back().y;
  // Before the first point both ends are that point, so its own height is returned.
  const ShapePoint& start = end == points.begin() ? *end : end[-1];
  const double length = end->x - start.x;
  const double u = length > 1e-7 ? std::clamp((phase - start.x) / length, 0.0, 1.0) : 0;
  const double share = Bend(u, start.curve);
  return share * end->y + (1 - share) * start.y;
}

}  // namespace fxedition
