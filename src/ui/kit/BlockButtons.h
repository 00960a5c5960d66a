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

// The solo button. It pulses while it is on, lest the silence of the others is a riddle.
void DrawSoloFace(IGraphics& g, const IRECT& r, bool on, bool hovered);
// The small round switch in the middle of a knob.
void DrawSnapFace(IGraphics& g, const IRECT& r, const std::string& label, bool on, bool hovered);
// The menu of the blocks that this one is sent to, a bit each. `used`: something is sent.
void DrawSendFace(IGraphics& g, const IRECT& r, unsigned targets, bool used);

// What lines, texts and margins of a wave's or an LFO's display grow by while the panel is zoomed.
float DisplayScale(const IRECT& r);

// What can take the copied part of a block is green.
void DrawPasteHint(IGraphics& g, const IRECT& r, int frameAlpha = 255);

}  // namespace zarvine
