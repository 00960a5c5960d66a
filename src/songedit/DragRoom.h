#pragma once

#include <algorithm>
#include <limits>

namespace zarvine {

// How far things can be dragged together: none passes its limit, and what lies beyond one already
// doesn't jump back.
class DragRoom {
 public:
  void Add(float back, float on) {
    mBack = std::min(mBack, std::max(back, 0.0f));
    mOn = std::min(mOn, std::max(on, 0.0f));
  }
  float Limit(float moved) const { return std::clamp(moved, -mBack, mOn); }

 private:
  float mBack = std::numeric_limits<float>::max(), mOn = mBack;
};

}  // namespace zarvine
