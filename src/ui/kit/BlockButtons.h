#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// How the small buttons of the blocks look.

// A lamp in its housing, as large as `r` allows.
void DrawLamp(IGraphics& g, const IRECT& r, const IColor& colour, bool lit);

// A switch with its lamp at the right edge of `r`.
struct LampSwitch {
  const char* text;
  bool on, hovered;
  float scale;  // the panel's zoom
};
void DrawLampSwitch(IGraphics& g, const IRECT& r, const LampSwitch& look);

// The face of a square button.
void DrawSquareButton(IGraphics& g, const IRECT& r, const IColor& fill, const IColor& outline);
// A letter or two on it. White texts have a shadow.
void DrawSquareLabel(IGraphics& g, const IRECT& r, const std::string& text, const IColor& colour,
                     float size = 11);

// What can take the copied part of a block is green.
// What lines, texts and margins of a wave's or an LFO's display grow by while the panel is zoomed.
float DisplayScale(const IRECT& r);

void DrawPasteHint(IGraphics& g, const IRECT& r, int frameAlpha = 255);

}  // namespace zarvine
