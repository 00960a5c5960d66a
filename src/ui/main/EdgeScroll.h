#pragma once

#include <cstdint>

#include "framework/graphics/Types.h"

namespace zarvine {

// Scrolling while a link is dragged near the edges of a view. It starts after a short rest there,
// and not at the edge where the drag began: there the pointer has to leave first, or to go on
// outwards.
class EdgeScroll {
 public:
  // Where to, from -1.2 to 1.2 on each axis; `speed` is the way in layout units.
  struct Motion {
    float x = 0, y = 0, speed = 0;
  };
  // `fromX`, `fromY`: where the drag began, -1 unknown. `can...`: there is more to see.
  struct Room {
    bool up, down, left, right;
  };
  Motion Follow(const iplug::igraphics::IRECT& view, float x, float y, float fromX, float fromY,
                const Room& room);
  void Reset() { *this = {}; }

 private:
  enum Edge { kUp, kDown, kLeft, kRight, kEdges };

  bool mArmed = false;
  float mFromX = -1, mFromY = -1;
  bool mBeganAt[kEdges] = {}, mLeft[kEdges] = {};
  int mDirections = 0;  // a bit for each edge
  int64_t mSince = 0;   // iplug::Now, when the pointer came there
};

}  // namespace zarvine
