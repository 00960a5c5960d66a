#include "ui/kit/BoardMotion.h"

#include <algorithm>

namespace zarvine {

namespace {

constexpr float kEdge = 80;  // within it a dragged pedal pulls the board along

float PullNearEdge(float toStart, float toEnd, const GlidingOffset& offset) {
  constexpr float kFastest = 10;  // units a frame
  float pull = 0;
  if (toStart < kEdge && offset.target > 0) {
    pull = (toStart / kEdge - 1) * kFastest;
  } else if (toEnd < kEdge && offset.target < offset.most) {
    pull = (1 - toEnd / kEdge) * kFastest;
  }
  return std::clamp(pull, -kFastest, kFastest);
}

}  // namespace

void BoardScroll::FollowDrag(const IRECT& board, float atX, float atY) {
  mPulls |= board.Grow(-kEdge).Contains(atX, atY);
  if (!mPulls) return;
  mPullX = PullNearEdge(atX - board.L, board.R - atX, x);
  mPullY = PullNearEdge(atY - board.T, board.B - atY, y);
}

void BoardScroll::EndDrag() {
  mPullX = mPullY = 0;
  mPulls = false;
}

bool BoardScroll::Step() {
  x.MoveBy(mPullX);
  y.MoveBy(mPullY);
  x.Step();
  y.Step();
  return x.IsMoving() || y.IsMoving() || mPullX != 0 || mPullY != 0;
}

bool GlideCard(IRECT& at, const IRECT& target) {
  if (at.AlmostEquals(target, 0.2f)) {
    at = target;
    return false;
  }
  const float left = at.L + 0.3f * (target.L - at.L), top = at.T + 0.3f * (target.T - at.T);
  at = {left, top, left + target.Width(), top + target.Height()};
  return true;
}

void PlaceOnBoard(IControl& control, const IRECT& r, bool shown) {
  if (shown && !control.mRECT.AlmostEquals(r, 0.05f)) control.SetTargetAndDrawRECTs(r);
  if (control.IsHidden() == shown) control.Hide(!shown);
}

}  // namespace zarvine
