/*
 * Shows a card with two settings over a dimmed background. The knobs are separate controls found
 * by their tags: this overlay places them and hides or shows them with itself, and draws the
 * titles and values around them. Places are worked out anew from the overlay's rectangle each
 * time, so drawing, knobs and hit tests agree. Closing goes through the editor.
 */
#include "ui/main/WheelSettingsOverlay.h"

#include <algorithm>
#include <cstdio>

#include "plugin/Zarvine.h"
#include "ui/kit/EditorStyles.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kKnob = 46;

struct Half {
  int tag, param;
  const char *title, *format;
  IColor titleColour, valueColour;
};
// The index is the side: 0 is left, 1 is right. Each format takes one floating-point value, and
// its text has to fit the 16 bytes in Draw.
constexpr Half kHalves[] = {{kTagBendRangeSetting,
                             kParamPitchBendRange,
                             "PB RANGE",
                             "%.0f st",
                             {255, 0, 230, 255},
                             {255, 200, 235, 255}},
                            {kTagWheelRatioSetting,
                             kParamModWheelRatio,
                             "MW RATIO",
                             "x%.2f",
                             {255, 255, 170, 70},
                             {255, 255, 220, 160}}};

// Half a card, from `top` to `bottom` below its upper edge.
IRECT HalfOf(const IRECT& card, int half, float top, float bottom) {
  // Leaves 10 at the card's edges and 10 on both sides of its middle: a card from 0 to 280 has
  // halves from 10 to 130 and from 150 to 270.
  const float middle = card.CentreX();
  return half == 0 ? IRECT{card.L + 10, card.T + top, middle - 10, card.T + bottom}
                   : IRECT{middle + 10, card.T + top, card.R - 10, card.T + bottom};
}

}  // namespace

WheelSettingsOverlay::WheelSettingsOverlay(const IRECT& r) : Overlay(r) {}

IRECT WheelSettingsOverlay::Card() const {
  // Takes the wanted size if 30 remain free, else what is left, and the whole room if that would
  // be too little. For the width, 400 gives 280, 240 gives 210, and 220 gives all 220, as 190 is
  // below 200.
  const auto fit = [](float room, float wanted, float least) {
    const float size = std::min(room - 30, wanted);
    return size < least ? room : size;
  };
  const float width = fit(mRECT.Width(), 280, 200), height = fit(mRECT.Height(), 180, 150);
  const float left = mRECT.CentreX() - width / 2, top = mRECT.CentreY() - height / 2;
  return {left, top, left + width, top + height};
}

IRECT WheelSettingsOverlay::CloseArea() const {
  const IRECT card = Card();
  return {card.R - 44, card.T, card.R, card.T + 44};
}

void WheelSettingsOverlay::OnResize() {
  if (!GetUI()) return;
  for (int half = 0; half < 2; ++half) {
    IControl* knob = GetUI()->GetControlWithTag(kHalves[half].tag);
    if (!knob) return;  // they are attached after the card
    // The knob lies between the title, which ends at 56, and the value, which starts at 110. These
    // numbers and those in Draw must change together.
    const IRECT place = HalfOf(Card(), half, 58, 58 + kKnob);
    const float x = place.CentreX();
    knob->SetTargetAndDrawRECTs({x - kKnob / 2, place.T, x + kKnob / 2, place.B});
  }
}

void WheelSettingsOverlay::Hide(bool hide) {
  IControl::Hide(hide);
  // Otherwise the cross could still be lit when the card opens again.
  mOverClose = false;
  if (!GetUI()) return;
  for (const Half& half : kHalves) {
    if (IControl* knob = GetUI()->GetControlWithTag(half.tag)) knob->Hide(hide);
  }
  // An earlier call may have come before the knobs were attached, so they are placed again here.
  OnResize();
}

void WheelSettingsOverlay::OnMouseDown(float x, float y, const IMouseMod&) {
  // Presses on the rest of the card do nothing, so a miss beside a knob doesn't close it.
  if (CloseArea().Contains(x, y) || !Card().Contains(x, y)) {
    EditorOf(*this).ShowOverlay(this, false);
  }
}

void WheelSettingsOverlay::OnMouseOver(float x, float y, const IMouseMod& mod) {
  // Compared before the new state is stored, so only entering or leaving the corner asks for a
  // redraw.
  if (mOverClose != CloseArea().Contains(x, y)) SetDirty(false);
  mOverClose = CloseArea().Contains(x, y);
  IControl::OnMouseOver(x, y, mod);
}

void WheelSettingsOverlay::OnMouseOut() {
  mOverClose = false;
  IControl::OnMouseOut();
}

void WheelSettingsOverlay::Draw(IGraphics& g) {
  const IRECT card = Card(), close = CloseArea();
  g.FillRect({180, 10, 10, 15}, mRECT);
  g.FillRoundRect({250, 22, 26, 38}, card, 8);
  g.DrawRoundRect({255, 75, 95, 135}, card, 8, 1.8f);
  const auto text = [&g](float size, const IColor& colour, const char* what, const IRECT& r,
                         Align align = Align::Centre) {
    g.DrawText(Bold(size, colour, align), what, r);
  };
  // The right edge stays 48 away from the card's, clear of the 44 wide close area.
  text(15, kWhite, "WHEEL INTENSITY", {card.L + 16, card.T + 8, card.R - 48, card.T + 34},
       Align::Left);
  g.DrawLine({255, 50, 62, 88}, card.L + 12, card.T + 36, card.R - 12, card.T + 36, 1);

  // The cross is 14 wide in its area of 44, and the plate behind it 30, so the area that takes the
  // press is larger than what is seen.
  const IRECT cross = close.Grow(-12 - 3);
  if (mOverClose) g.FillRoundRect({255, 65, 75, 95}, close.Grow(-7), 4);
  const IColor colour = mOverClose ? IColor{255, 255, 120, 120} : IColor{255, 200, 210, 225};
  g.DrawLine(colour, cross.L, cross.T, cross.R, cross.B, 2.2f);
  g.DrawLine(colour, cross.R, cross.T, cross.L, cross.B, 2.2f);

  for (int i = 0; i < 2; ++i) {
    const Half& half = kHalves[i];
    char value[16];
    // Read at each drawing: a value of 2 becomes "2 st" on the left, and 0.5 becomes "x0.50" on
    // the right.
    std::snprintf(value, sizeof value, half.format, PluginOf(*this).ParamValue(half.param));
    text(12, half.titleColour, half.title, HalfOf(card, i, 40, 56));
    text(13, half.valueColour, value, HalfOf(card, i, 110, 132));
  }
}

}  // namespace zarvine
