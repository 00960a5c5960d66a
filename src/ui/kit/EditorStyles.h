/*
 * Holds the palette, text styles and ready-made control styles of the editor, so that its controls
 * look alike. The style functions build a new object at each call, which callers may change
 * without affecting others. InkOn picks a legible text colour for a ground, and DrawRaisedText
 * draws a text over its own shadow.
 */
#pragma once

#include <cmath>

#include "ui/kit/MenuPanel.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// Colours and styles that the editor's controls share.
constexpr IColor kWhite{255, 255, 255, 255}, kBlack{255, 0, 0, 0};
inline const IColor kWindowColour = IColor::Opaque(20, 25, 35);
inline const IColor kPanelColour = IColor::Opaque(35, 40, 60);
inline const IColor kPinkColour = IColor::Opaque(230, 80, 120);
inline const IColor kBlueColour = IColor::Opaque(0, 140, 200);
inline const IColor kVioletColour = IColor::Opaque(180, 60, 220);
inline const IColor kOrangeColour = IColor::Opaque(255, 140, 20);
inline const IColor kAccentColour = IColor::Opaque(0, 220, 255);
inline const IColor kLfoColour = IColor::Opaque(220, 180, 60);
inline const IColor kMidiColour = IColor::Opaque(50, 160, 80);
inline const IColor kArpColour = IColor::Opaque(80, 50, 160);
inline const IColor kGreyColour = IColor::Opaque(120, 120, 130);
inline const IColor kLedOnColour = IColor::Opaque(50, 200, 100);
inline const IColor kLedOffColour = IColor::Opaque(50, 50, 60);
inline const IColor kValueBoxColour = IColor::Opaque(10, 10, 15);  // behind the values of knobs
inline const IColor kValueFrameColour = IColor::Opaque(60, 60, 80);
// Alpha comes first in this form, so this is black at 150 of 255 and the ground shows through.
inline const IColor kTextShadowColour{150, 0, 0, 0};

inline IText Bold(float size, const IColor& colour = kWhite, Align align = Align::Centre) {
  return {.size = size, .colour = colour, .font = "Roboto-Bold", .align = align};
}

// 0..255, as the eye sees it: dark texts are legible on what is light.
constexpr int Lightness(const IColor& c) { return (3 * c.R + 6 * c.G + c.B) / 10; }
// Black or white, whichever stands out more: at least 4.5 to 1.
inline IColor InkOn(const IColor& ground) {
  // Undoes the gamma of the screen, as contrast is a matter of light and not of colour levels.
  const auto light = [](int level) { return std::pow(double(level) / 255, 2.2); };
  const double sum = 0.2126 * light(ground.R) + 0.7152 * light(ground.G) + 0.0722 * light(ground.B);
  // At 0.179 both inks are about equal: (0.179 + 0.05) / 0.05 and 1.05 / (0.179 + 0.05) are both
  // near 4.58. kBlueColour comes to about 0.23 and so gets black.
  return sum > 0.179 ? kBlack : kWhite;
}

// With a shadow below, unless the window is so small that both would run into one another.
inline void DrawRaisedText(IGraphics& g, const IText& style, const std::string& text,
                           const IRECT& r, float depth) {
  constexpr float kLeastScale = 0.6f;
  if (g.DrawScale() >= kLeastScale) {
    IText shadow = style;
    shadow.colour = kTextShadowColour;
    // The shadow has to be drawn first, or it would cover the text.
    g.DrawText(shadow, text, r.Move(depth, depth));
  }
  g.DrawText(style, text, r);
}

// The shadow offset is for a scale of 1; EditorKnob multiplies it by its own. Values are off here,
// so a knob with kPedal shows its box only if the caller sets showValue.
inline IVStyle KnobStyle(const IColor& foreground = kPinkColour) {
  IVStyle style;
  style.foreground = foreground;
  style.pressed = kWhite;
  style.showValue = false;
  style.shadowOffset = 5;
  style.labelText = Bold(18, IColor::Opaque(200, 200, 200));
  return style;
}

// The highlight is white at 100 of 255, so the colour of the button still shows through it.
inline IVStyle ToggleStyle() {
  IVStyle style;
  style.roundness = 0;
  style.showLabel = false;
  style.highlight = {100, 255, 255, 255};
  style.labelText = style.valueText = Bold(14, kBlack);
  return style;
}

inline MenuStyle PopupMenuStyle(float textSize = 24) {
  MenuStyle style;
  // Replaces the whole text style, so it has to come before textColor, which copies the colour
  // from it.
  style.text = {.size = textSize, .colour = IColor::Opaque(230, 230, 230)};
  // Slightly transparent, at 245 of 255.
  style.panelBackgroundColor = {245, 30, 30, 30};
  style.highlightColor = IColor::Opaque(70, 70, 75);
  style.highlightedTextColor = kWhite;
  style.textColor = style.text.colour;
  style.disabledTextColor = style.separatorColor = IColor::Opaque(120, 120, 120);
  return style;
}

inline IText KnobValueText() { return {.size = 21, .colour = IColor::Opaque(220, 220, 220)}; }

}  // namespace zarvine
