#pragma once

#include <algorithm>
#include <cmath>

namespace zarvine {

// How far a view is scrolled on one axis, in layout units. It glides to its target.
struct GlidingOffset {
  float current = 0, target = 0;
  float most = 0;  // there the content ends

  void MoveTo(float offset) { target = std::clamp(offset, 0.0f, most); }
  void MoveBy(float way) { MoveTo(target + way); }
  void SetMost(float newMost) {  // nothing glides when the view changes
    most = newMost;
    MoveTo(target);
    current = std::clamp(current, 0.0f, most);
  }

  void Step() {  // one frame
    MoveTo(target);
    const float way = target - current;
    current = std::abs(way) > 0.001f ? current + 0.3f * way : target;
  }
  bool IsMoving() const { return std::abs(target - current) > 0.001f; }
  float Whole() const { return std::floor(current + 0.5f); }  // keeps controls sharp
};

}  // namespace zarvine
