/*
 * Reads a one-cycle table with linear interpolation between neighbouring entries.
 */
#include "dsp/ShapeTable.h"

#include <algorithm>

namespace zarvine {

double ReadShapeTable(const double* table, double x) {
  if (!std::isfinite(x)) return 0;
  if (x >= 1 && x <= kShapeCycleEnd) return table[kShapeTableSteps];
  const double u = (x - std::floor(x)) * kShapeTableSteps;
  // A tiny negative x can round up to a full cycle; i + 1 must stay inside.
  const int i = std::min(int(u), kShapeTableSteps - 1);
  return table[i] + (table[i + 1] - table[i]) * (u - int(u));
}

}  // namespace zarvine
