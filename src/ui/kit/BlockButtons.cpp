#include "ui/kit/BlockButtons.h"

#include <algorithm>

#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

constexpr float kSquareSide = 18, kDisplayHeight = 104;  // unless the panel is zoomed

float SquareScale(const IRECT& r) { return std::max(r.Height() / kSquareSide, 1.0f); }

}  // namespace

void DrawLamp(IGraphics& g, const IRECT& r, const IColor& colour, bool lit) {
  const float x = r.CentreX(), y = r.CentreY(), side = std::min(r.Width(), r.Height());
  const float core = std::max(2.0f, side * 3 / 11), aside = 0.3f * core;
  g.FillCircle(IColor::Opaque(20, 20, 25), x, y, side * 4 / 11);
  if (lit) g.FillCircle(colour.WithAlpha(100), x, y, side * 5 / 11);
  g.FillCircle(lit ? colour : kLedOffColour, x, y, core);
  g.FillCircle({80, 255, 255, 255}, x - aside, y - aside, 0.35f * core);
}

void DrawLampSwitch(IGraphics& g, const IRECT& r, const LampSwitch& look) {
  const float s = look.scale;
  const IRECT box{r.L, r.T, r.L + 42 * s, r.T + 22 * s};
  if (!look.on) g.FillRect({60, 0, 0, 0}, box.Move(3 * s, 3 * s));
  const IColor off = look.hovered ? IColor::Opaque(140, 140, 150) : kGreyColour;
  g.FillRect(look.on ? IColor::Opaque(255, 255, 255) : off, box);
  g.DrawText({.size = 14 * s, .colour = IColor::Opaque(0, 0, 0), .font = "Roboto-Bold"}, look.text,
             box);
  DrawLamp(g, {r.R - 22 * s, r.T, r.R, r.T + 22 * s}, kLedOnColour, look.on);
}

void DrawSquareButton(IGraphics& g, const IRECT& r, const IColor& fill, const IColor& outline) {
  const float s = SquareScale(r);
  g.FillRoundRect({100, 0, 0, 0}, r.Move(1.2f * s, 1.2f * s), 2 * s);
  g.FillRoundRect(fill, r, 2 * s);
  g.DrawRoundRect(outline, r, 2 * s, 1.2f * s);
}

void DrawSquareLabel(IGraphics& g, const IRECT& r, const std::string& text, const IColor& colour,
                     float size) {
  const float s = SquareScale(r);
  const IText style{.size = size * s, .colour = colour, .font = "Roboto-Bold"};
  const bool isWhite = colour == IColor::Opaque(255, 255, 255);
  isWhite ? DrawRaisedText(g, style, text, r, 1.1f * s) : g.DrawText(style, text, r);
}

float DisplayScale(const IRECT& r) { return std::max(r.Height() / kDisplayHeight, 1.0f); }

void DrawPasteHint(IGraphics& g, const IRECT& r, int frameAlpha) {
  g.FillRect({40, 50, 255, 50}, r);
  g.DrawRect({frameAlpha, 100, 255, 100}, r, 3);
}

}  // namespace zarvine
