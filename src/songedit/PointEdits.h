#pragma once

#include <vector>

#include "songedit/SeqModel.h"

namespace zarvine {

// Gestures on the points of the active lane. They change the working copy only.

// Freehand drawing: the line takes the place of what it passes over, and all its points are
// selected.
class LaneStroke {
 public:
  explicit LaneStroke(float spacing) : mSpacing(spacing) {}  // beats between two points

  void DrawTo(SeqModel& model, float beat, float value);

 private:
  const float mSpacing;
  bool mHasBegun = false;
  SeqRange mTouched;
  AutomationPoint mLast;
};

// Moves the selected points, from where they were at the press. None passes another one or leaves
// the lane.
class PointDrag {
 public:
  explicit PointDrag(const SeqModel& model);

  void Move(SeqModel& model, float beats, float value) const;

 private:
  std::vector<AutomationPoint> mBefore;
};

}  // namespace zarvine
