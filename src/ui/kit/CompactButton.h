#pragma once

#include <functional>
#include <string>

#include "ui/kit/Toolkit.h"

namespace zarvine {

// The look that all small buttons share. Every size grows with the button's height.

float CompactScale(const IRECT& r);  // 1 at 22 units of height, at least 0.4
float GetCompactFontSize(const IRECT& r);

// The size at which the text fits the width, less `margin`; 0 or less begins with the button's own
// size.
float FitCompactLabelFontSize(const IGraphics& g, const IRECT& r, const std::string& text,
                              float size, float margin);

struct ButtonColours {
  IColor fill, outline, content;
};
// `on`: what the button stands for is shown or active.
ButtonColours CompactButtonPalette(bool on, bool hovered);

constexpr float kButtonOutline = 1.2f;

// Shadow, background and outline.
void DrawCompactButtonFrame(IGraphics& g, const IRECT& r, const IColor& fill, const IColor& outline,
                            float outlineWidth);

// A whole button that has only a label.
void DrawCompactButton(IGraphics& g, const IRECT& r, const std::string& label,
                       const ButtonColours& colours, float outlineWidth = kButtonOutline);

// The same without a shadow and round corners, for the corner of the window.
void DrawFlatButton(IGraphics& g, const IRECT& r, const std::string& label,
                    const ButtonColours& colours);

// An icon with a label beside it, or with the short one where there is little room. `drawIcon` gets
// its place.
using DrawIcon = std::function<void(const IRECT& r)>;
void DrawCompactIconAndLabel(IGraphics& g, const IRECT& r, const DrawIcon& drawIcon,
                             float iconWidth, float iconHeight, const std::string& label,
                             const std::string& shortLabel, bool iconOnly,
                             const IColor& textColour);

// A button that acts on every press, also on the second one of a double click.
class CompactButton : public IControl {
 public:
  explicit CompactButton(const IRECT& r) : IControl(r) { mDblAsSingleClick = true; }
  void OnTouchCancelled(float, float, const IMouseMod&) override { OnMouseOut(); }
};

}  // namespace zarvine
