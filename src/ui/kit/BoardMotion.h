#pragma once

#include "ui/kit/GlidingOffset.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// How a pedal board is scrolled: by hand, and by a pedal that is dragged near its edges.
class BoardScroll {
 public:
  GlidingOffset x, y;

  void FollowDrag(const IRECT& board, float atX, float atY);
  void EndDrag();
  bool Step();  // one frame; false: all is still

 private:
  float mPullX = 0, mPullY = 0;  // units a frame
  // The dragged pedal has been away from the edges: what is taken out of the drawer, which lies at
  // one, moves nothing yet.
  bool mPulls = false;
};

bool GlideCard(IRECT& at, const IRECT& target);  // one frame of its way; false: it has arrived

// Places what belongs to a card, or hides it.
void PlaceOnBoard(IControl& control, const IRECT& r, bool shown);

}  // namespace zarvine
