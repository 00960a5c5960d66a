#pragma once

#include <string>
#include <vector>

#include "ui/kit/Toolkit.h"

namespace zarvine {

// Sizes of a hint's box in layout units.
struct HintLook {
  float padding, footer, lineHeight, textSize, widest, narrowest;
  float buttonText;
  float right, below, above;  // from the point that it belongs to
  const char* button;         // null: none
  bool scrollButtons;

  static HintLook Pointer();
  static HintLook Plain();           // without a button
  static HintLook Help(float unit);  // as large on the screen at every scale
};

// A text in a box near the point that it explains, inside the window. What doesn't fit scrolls.
struct HintBox {
  HintLook look{};
  IRECT rect;            // absent without a text
  IRECT hide, up, down;  // buttons at the bottom; the latter two are absent unless it scrolls
  std::vector<std::string> lines;
  int shownLines = 0, firstLine = 0;

  bool IsEmpty() const { return lines.empty(); }
  int LastFirstLine() const { return int(lines.size()) - shownLines; }
  bool ScrollBy(int count);  // false: nothing moved
};

// Between `top` and `bottom`.
HintBox LayOutHint(const IGraphics& graphics, const HintLook& look, const std::string& text,
                   float x, float y, float top, float bottom);

void DrawHint(IGraphics& g, const HintBox& box, float alpha);

}  // namespace zarvine
