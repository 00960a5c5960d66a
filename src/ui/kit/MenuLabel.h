#pragma once

#include <string>

#include "dsp/LfoShapes.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// At most n characters: a longer text ends in "...".
std::string TruncateLabel(const std::string& text, int n);

// What a menu cell shows of an item: oscillator sources that stand for a video or a picture are
// marked with a badge, LFO shapes with a small drawing.
struct MenuLabel {
  explicit MenuLabel(const IPopupMenu::Item& item);

  std::string text;  // cut to the longest label
  char badge = 0;    // 'V', 'I' or none
  int lfoShape = -1;
};

// The LFO shape, or this, for an item named after it and tagged with its number, else -1.
constexpr int kSampleIcon = kLfoShapes;
int LfoShapeIconIndex(const IPopupMenu::Item& item);

void DrawLfoShapeIcon(IGraphics& g, const IRECT& r, int shape, const IColor& colour, float weight);

}  // namespace zarvine
