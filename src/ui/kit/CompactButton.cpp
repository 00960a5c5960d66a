#include "ui/kit/CompactButton.h"

#include <algorithm>

#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

constexpr float kFullHeight = 22;  // layout units
const IColor kShadow{100, 0, 0, 0};

// The label that fits beside the icon, maybe a little smaller; "" when none does.
std::string ChooseLabel(const IGraphics& g, const IRECT& r, const std::string& label,
                        const std::string& shortLabel, float room) {
  const float k = CompactScale(r);
  if (room < 8 * k) return "";
  const IText style = Bold(GetCompactFontSize(r), {});
  const float width = g.MeasureText(style, label).width;
  const float shortWidth = g.MeasureText(style, shortLabel).width;
  if (width <= room) return label;
  if (shortWidth * 0.85f <= room) return shortLabel;
  if (width * 0.85f <= room) return label;
  return shortWidth * 0.7f <= room && room >= 10 * k ? shortLabel : "";
}

}  // namespace

float CompactScale(const IRECT& r) { return std::max(r.Height() / kFullHeight, 0.4f); }

float GetCompactFontSize(const IRECT& r) { return 11 * CompactScale(r); }

float FitCompactLabelFontSize(const IGraphics& g, const IRECT& r, const std::string& text,
                              float size, float margin) {
  if (size <= 0) size = GetCompactFontSize(r);
  if (text.empty()) return size;
  const float k = CompactScale(r);
  const float width = g.MeasureText(Bold(size, {}), text).width;
  const float available = std::max(r.Width() - k * margin, 1.f);
  return width > available ? std::max(size * available / width, 5 * k) : size;
}

ButtonColours CompactButtonPalette(bool on, bool hovered) {
  if (on && hovered) return {IColor::Opaque(0, 180, 230), IColor::Opaque(120, 240, 255), kWhite};
  if (on) return {{240, 0, 140, 190}, IColor::Opaque(80, 210, 255), kWhite};
  if (hovered) return {{230, 65, 65, 65}, IColor::Opaque(0, 170, 220), kWhite};
  return {{190, 42, 42, 42}, {195, 185, 185, 185}, IColor::Opaque(220, 220, 220)};
}

void DrawCompactButtonFrame(IGraphics& g, const IRECT& r, const IColor& fill, const IColor& outline,
                            float outlineWidth) {
  const float k = CompactScale(r), radius = 4 * k;
  const float inset = 0.15f * k + 0.5f * k * outlineWidth;
  g.FillRoundRect(kShadow, r.Move(1.5f * k, 1.5f * k), radius);
  g.FillRoundRect(fill, r.Grow(-inset), std::max(radius - inset, 0.f));
  g.DrawRoundRect(outline, r, radius, k * outlineWidth);
}

void DrawCompactButton(IGraphics& g, const IRECT& r, const std::string& label,
                       const ButtonColours& colours, float outlineWidth) {
  DrawCompactButtonFrame(g, r, colours.fill, colours.outline, outlineWidth);
  if (label.empty()) return;
  g.DrawText(Bold(FitCompactLabelFontSize(g, r, label, 0, 8), colours.content), label, r);
}

void DrawFlatButton(IGraphics& g, const IRECT& r, const std::string& label,
                    const ButtonColours& colours) {
  const float k = CompactScale(r);
  g.FillRect(colours.fill, r);
  g.DrawRect(colours.outline, r, 1.2f * k);
  const float size = FitCompactLabelFontSize(g, r, label, 12 * k, 6);
  g.DrawText(Bold(size, colours.content), label, r);
}

void DrawCompactIconAndLabel(IGraphics& g, const IRECT& r, const DrawIcon& drawIcon,
                             float iconWidth, float iconHeight, const std::string& label,
                             const std::string& shortLabel, bool iconOnly,
                             const IColor& textColour) {
  const float k = CompactScale(r), margin = 4 * k, gap = 3.5f * k;
  const float room = r.Width() - (2 * margin + gap + iconWidth);
  const std::string text = iconOnly ? "" : ChooseLabel(g, r, label, shortLabel, room);
  if (text.empty()) {
    const float width = std::max(std::min(r.Width() - margin, iconWidth), 1.f);
    const float fitting = std::min(r.Height() - margin, iconHeight);
    const float height = fitting > 0 ? fitting : width;
    const float left = r.CentreX() - width / 2, top = r.CentreY() - height / 2;
    drawIcon({left, top, left + width, top + height});
    return;
  }
  float size = GetCompactFontSize(r);
  float textWidth = g.MeasureText(Bold(size, {}), text).width;
  if (textWidth > room) {
    size = std::max(size * room / textWidth, 5 * k);
    textWidth = room;
  }
  const float left = std::max(r.CentreX() - (textWidth + gap + iconWidth) / 2, r.L + margin);
  const float top = r.CentreY() - iconHeight / 2;
  drawIcon({left, top, left + iconWidth, top + iconHeight});
  const float textLeft = left + iconWidth + gap;
  g.DrawText(Bold(size, textColour), text, {textLeft, r.T, textLeft + textWidth, r.B});
}

}  // namespace zarvine
