#pragma once

#include "dsp/DrawnShape.h"

namespace zarvine {

// The instrument's drawn waves. Whoever edits `points` (one thread at a time) calls RebuildTable
// after it, without any lock.
class CustomShape : public DrawnShape {
 public:
  CustomShape() { ResetToDefault(); }
  CustomShape(const CustomShape& other);
  CustomShape& operator=(const CustomShape& other);

  void ResetToDefault();  // a triangle
  void RebuildTable();
  double Evaluate(double x) const;  // exact and slow, from the points
};

}  // namespace zarvine
