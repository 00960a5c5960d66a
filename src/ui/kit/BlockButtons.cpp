/*
 * Paints the small buttons, lamps and hints of a block and keeps no state: the caller passes the
 * place and whether something is on or hovered. Most faces derive a scale from their height, at
 * least 1, so that corners, outlines and shadows grow with a zoomed panel; the lamp switch is
 * given its scale instead. The lit solo face also depends on the clock, so it pulses only while it
 * keeps being redrawn.
 */
#include "ui/kit/BlockButtons.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "framework/core/Clock.h"
#include "ui/kit/CompactButton.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

constexpr float kSquareSide = 18, kDisplayHeight = 104;  // unless the panel is zoomed

// A button 36 high gives 2; one of 12 stays at 1, so its lines don't get thinner.
float SquareScale(const IRECT& r) { return std::max(r.Height() / kSquareSide, 1.0f); }

}  // namespace

void DrawLamp(IGraphics& g, const IRECT& r, const IColor& colour, bool lit) {
  const float x = r.CentreX(), y = r.CentreY(), side = std::min(r.Width(), r.Height());
  // In a square of 22 the core has a radius of 6, the dark rim 8 and the glow 10.
  const float core = std::max(2.0f, side * 3 / 11), aside = 0.3f * core;
  g.FillCircle(IColor::Opaque(20, 20, 25), x, y, side * 4 / 11);
  // Drawn between rim and core: it tints the rim and reaches beyond it, but leaves the core its
  // pure colour.
  if (lit) g.FillCircle(colour.WithAlpha(100), x, y, side * 5 / 11);
  g.FillCircle(lit ? colour : kLedOffColour, x, y, core);
  g.FillCircle({80, 255, 255, 255}, x - aside, y - aside, 0.35f * core);
}

void DrawLampSwitch(IGraphics& g, const IRECT& r, const LampSwitch& look) {
  const float s = look.scale;
  // Only the left and top edges of r place the box, whose size comes from the scale; the lamp sits
  // at the right edge, so a wider r moves the two apart.
  const IRECT box{r.L, r.T, r.L + 42 * s, r.T + 22 * s};
  if (!look.on) g.FillRect({60, 0, 0, 0}, box.Move(3 * s, 3 * s));
  const IColor off = look.hovered ? IColor::Opaque(140, 140, 150) : kGreyColour;
  g.FillRect(look.on ? kWhite : off, box);
  if (look.hovered) {
    g.DrawRect(CompactButtonPalette(false, true).outline, box.Grow(-0.75f * s), 1.5f * s);
  }
  g.DrawText(Bold(14 * s, kBlack), look.text, box);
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
  const IText style = Bold(size * s, colour);
  const bool isWhite = colour == kWhite;
  // Only white text is raised; other colours are drawn flat.
  isWhite ? DrawRaisedText(g, style, text, r, 1.1f * s) : g.DrawText(style, text, r);
}

void DrawSoloFace(IGraphics& g, const IRECT& r, bool on, bool hovered) {
  IColor fill = hovered ? IColor::Opaque(130, 130, 140) : IColor::Opaque(100, 100, 110);
  IColor outline = hovered ? IColor::Opaque(180, 180, 190) : IColor::Opaque(140, 140, 150);
  if (on) {
    constexpr double kPulse = 6;  // radians per second
    // Swings between 0.2 and 1, so the fill's alpha goes from about 51 to 255, once in 2 pi / 6,
    // or roughly 1.05 seconds.
    const double light = 0.6 + 0.4 * std::sin(kPulse * double(Now()) * 1e-9);
    fill = hovered ? IColor::Opaque(240, 70, 70) : IColor::Opaque(220, 50, 50);
    fill.A = int(255 * light);
    outline = IColor::Opaque(255, 100, 100);
  }
  DrawSquareButton(g, r, fill, outline);
  DrawSquareLabel(g, r, "S", kWhite);
}

void DrawSnapFace(IGraphics& g, const IRECT& r, const std::string& label, bool on, bool hovered) {
  const int off = hovered ? 170 : 75, lit = hovered ? 255 : 230;
  // The label is white only on the dark face of 75; at 170 and above it turns black to stay
  // readable.
  const int face = on ? lit : off, ink = on || hovered ? 0 : 255;
  const float radius = r.Width() / 2;
  g.FillCircle(IColor::Opaque(face, face, face), r.CentreX(), r.CentreY(), radius);
  g.DrawText(Bold(1.293f * radius, IColor::Opaque(ink, ink, ink)), label, r);
}

void DrawSendFace(IGraphics& g, const IRECT& r, unsigned targets, bool used) {
  const float s = std::max(r.Height() / 21, 1.0f);
  // Targets that aren't in use keep the grey face, but are still named.
  const bool lit = targets != 0 && used;
  if (lit) {
    g.FillRoundRect({140, 50, 255, 100}, r, 2 * s);
    g.DrawRoundRect({200, 100, 255, 150}, r, 2 * s, 2 * s);
  } else {
    g.FillRoundRect(IColor::Opaque(30, 30, 35), r, 2 * s);
  }
  g.DrawRoundRect(IColor::Opaque(80, 80, 90), r, 2 * s, s);
  const int count = std::popcount(targets);
  // For a single bit, bit_width is its place counted from 1: targets of 4 gives "OSC 3". With more
  // bits set, as in 5, this text is dropped for "MULT".
  const std::string one = count == 0 ? "None" : "OSC " + std::to_string(std::bit_width(targets));
  const std::string text = count > 1 ? "MULT" : one;
  IText style = Bold(15 * s, kBlack);
  if (lit) return g.DrawText(style, text, r);  // grey wouldn't stand out from the green
  style.colour = IColor::Opaque(200, 200, 200);
  DrawRaisedText(g, style, text, r, s);
}

// A display 208 high gives 2, and one below 104 stays at 1.
float DisplayScale(const IRECT& r) { return std::max(r.Height() / kDisplayHeight, 1.0f); }

void DrawPasteHint(IGraphics& g, const IRECT& r, int frameAlpha) {
  // The caller's alpha applies to the frame alone; the fill keeps its own.
  g.FillRect({40, 50, 255, 50}, r);
  g.DrawRect({frameAlpha, 100, 255, 100}, r, 3);
}

}  // namespace zarvine
