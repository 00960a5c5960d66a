/*
 * Derives the edges of the panels and the places of the corner buttons from the fields alone, so
 * the same values give the same layout.
 */
#include "ui/shell/PanelMetrics.h"

#include <algorithm>

namespace zarvine {

using iplug::igraphics::IRECT;

float PanelMetrics::GetTopPanelHeight() const {
  if (topForm == 0) return 130;
  // Divided by the scale, the small bars keep their size on screen: at scale 2, 58 becomes 29
  // units. A scale near zero counts as 1.
  return (topForm == 2 ? 28.0f : 58.0f) / (scale > 0.01f ? scale : 1);
}

float PanelMetrics::GetTopInset() const { return std::max(GetTopPanelHeight(), macroEdge); }

float PanelMetrics::GetBottomPanelHeight() const {
  constexpr float kNarrow = 680;  // below it the panel takes a second row
  return (hidesKeyboard ? 30.0f : 130.0f) + (width < kNarrow ? 26.0f : 0.0f);
}

float PanelMetrics::GetBottomInset() const {
  return GetBottomPanelHeight() + std::max(sourceHeight, 0.0f);
}

IRECT PanelMetrics::CornerButton(Corner place) const {
  const float wanted = hasFocus ? 400.0f : 307.5f;
  // Shrinks the row in narrow windows and never enlarges it: with focus, a width of 226 leaves 200
  // of 400, so widths, gaps and height are halved.
  const float size = std::min(1.0f, std::max(1.0f, width - 26) / wanted);
  constexpr float kWidths[] = {62.5f, 75, 85, 85}, kGap = 7.5f, kHeight = 27.5f;
  float right = width - 18;
  for (int i = 0; i < place; ++i) right -= (kWidths[i] + kGap) * size;
  const float bottom = height - GetBottomInset() - 24;
  return {right - kWidths[place] * size, bottom - kHeight * size, right, bottom};
}

}  // namespace zarvine
