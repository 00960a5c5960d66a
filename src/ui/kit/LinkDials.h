#pragma once

#include <string>

#include "ui/kit/Toolkit.h"

namespace zarvine {

// The list of links beside a control: a dial for the depth of each, side by side. Closed, all lie
// on the first; open, each has a code above and a cross below that removes it.
struct LinkDials {
  float left = 0, width = 0;  // `width` of one
  float scale = 1, open = 0;  // 0 closed .. 1 open
  int count = 0;
  IRECT card;  // around all of them
  float ringY = 0, crossY = 0;
  float codeTop = 0, codeBottom = 0, codeSize = 11;
  float radius = 10, thickness = 3;  // of a closed dial, unscaled
  bool rightToLeft = false;

  float X(int dial) const {
    return left + width * (open * float(rightToLeft ? count - 1 - dial : dial) + 0.5f);
  }
  int DialAt(float x) const;
  bool IsOnCross(float y) const { return y > crossY - 5 * scale; }

  void DrawCard(IGraphics& g) const;
  void Draw(IGraphics& g, int dial, int source, double depth, bool crossLit) const;  // ModSourceId
};

}  // namespace zarvine
