#pragma once

#include <algorithm>
#include <cmath>

namespace zarvine {

// How far a view is scrolled on one axis, in layout units. It glides to its target.
struct GlidingOffset {
  float current = 0, target = 0;

  void Step(float most) {  // one frame
    target = std::clamp(target, 0.0f, most);
    const float way = target - current;
    current = std::abs(way) > 0.001f ? current + 0.3f * way : target;
  }
  bool IsMoving() const { return std::abs(target - current) > 0.001f; }
  float Whole() const { return std::floor(current + 0.5f); }  // keeps controls sharp
};

}  // namespace zarvine
