#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

struct StereoLevel {
  float left = 0, right = 0;  // 1 = full level

  bool LooksLike(const StereoLevel& other) const;
};

// Two bars, left above right, from -60 to +3 dB.
void DrawLevelMeter(IGraphics& g, const IRECT& r, const StereoLevel& level);

}  // namespace zarvine
