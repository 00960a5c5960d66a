#pragma once

#include "ui/kit/ArpLanes.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// The steps of an arpeggiator on the screen: joints between them above, then rows of lengths, notes
// and velocities.
struct ArpGridView {
  static constexpr float kHeight = 120;  // at scale 1
  static constexpr int kJoints = ArpLanes::kRows;

  struct Cell {
    int row = -1, step = -1;  // row kJoints: the joint behind the step
    bool operator==(const Cell&) const = default;
    explicit operator bool() const { return step >= 0; }
  };

  IRECT r;
  float scale = 1;

  float StepLeft(int step) const;
  float RowTop(int row) const;
  Cell CellAt(float x, float y) const;

  struct Marks {
    int steps;    // that are played; the others are dim
    int playing;  // -1 none
    Cell hovered;
  };
  void Draw(IGraphics& g, const ArpLanes& lanes, const Marks& marks) const;

 private:
  void DrawJoints(IGraphics& g, const ArpLanes& lanes, const Marks& marks) const;
  void DrawStep(IGraphics& g, const ArpLanes& lanes, int step, const Marks& marks) const;
};

// What a hand does to the steps. A press on a joint turns it over; one on a value drags it up and
// down; a second click gives the value back its default, and so for all that the hand passes then.
class ArpGridHand {
 public:
  struct Point {
    float x, y;
    bool right = false;  // button
    bool fine = false;
    bool forAllSteps = false;
  };
  // True: `lanes` may have changed.
  bool Press(const ArpGridView& view, ArpLanes& lanes, const Point& at);
  bool Drag(const ArpGridView& view, ArpLanes& lanes, const Point& at, float dY);
  void Release();
  void Cancel();  // no second click follows

 private:
  bool Restore(const ArpGridView::Cell& cell, ArpLanes& lanes, bool forAllSteps);

  ArpDrag mDrag{-1, -1, 0};
  double mWay = 0;          // of this drag, upwards
  bool mRestoring = false;  // after a second click
  int64_t mReleased = 0;    // 0: nothing that a second click could follow
  float mPressX = 0, mPressY = 0;
};

}  // namespace zarvine
