#pragma once

#include "dsp/DrawnShape.h"

namespace fxedition {

using zarvine::ShapePoint;

// A wave drawn by the user, for the oscillator or an LFO. Whoever edits `points` holds the state
// lock and then calls RebuildTable; the audio thread only reads the table. `curve` of a point is -1
// for a straight segment, 0 for a soft S and 1 for a steep one.
class CustomShape : public zarvine::DrawnShape {
 public:
  CustomShape() { ResetToSine(); }
  CustomShape(const CustomShape&) = delete;
  CustomShape& operator=(const CustomShape&) = delete;

  void ResetToSine();
  void RebuildTable();
  void SetPoints(std::vector<ShapePoint> newPoints) {
    if (newPoints == points) return;  // most states have the same drawings
    points = std::move(newPoints);
    RebuildTable();
  }
  double Evaluate(double x) const;  // exact and slow, from the points
};

}  // namespace fxedition
