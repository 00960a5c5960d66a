// Where the main window's panels begin and end, in unscaled units.
#include <algorithm>

#include "framework/graphics/IControl.h"
#include "framework/graphics/IGraphics.h"
#include "plugin/Zarvine.h"

namespace zarvine {

namespace {

using iplug::igraphics::IControl;
using iplug::igraphics::IRECT;

constexpr float kNarrow = 680;  // below it the bottom panel takes a second row

bool IsShown(const IControl* panel) { return panel && !panel->IsHidden(); }

}  // namespace

float Zarvine::GetTopPanelHeight() const {
  if (settings.hideTopPanel == 0) return 130;
  const float scale = GetUI() ? GetUI()->DrawScale() : 1;
  return (settings.hideTopPanel == 2 ? 28.0f : 58.0f) / (scale > 0.01f ? scale : 1);
}

float Zarvine::GetTopInset() const {
  const float top = GetTopPanelHeight();
  return IsShown(panels.macroPanel) ? std::max(top, panels.macroPanel->mRECT.B) : top;
}

float Zarvine::GetBottomPanelHeight() const {
  const float width = GetUI() ? float(GetUI()->Width()) : panels.lastLayoutWidth;
  return (settings.hideBottomPanel ? 30.0f : 130.0f) + (width < kNarrow ? 26.0f : 0.0f);
}

float Zarvine::GetBottomInset() const {
  const float height =
      IsShown(panels.performancePanel) ? panels.performancePanel->mRECT.Height() : 0;
  return GetBottomPanelHeight() + std::max(height, 0.0f);
}

// ---- The four buttons at the bottom right, from the right to the left

IRECT Zarvine::GetCornerButtonRect(CornerButton button, float width, float height) const {
  const float wanted = HasFocusedOscillator() ? 400.0f : 307.5f;
  const float scale = std::min(1.0f, std::max(1.0f, width - 26) / wanted);
  constexpr float kWidths[] = {62.5f, 75, 85, 85};
  float right = width - 18;
  for (int i = 0; i < button; ++i) right -= (kWidths[i] + 7.5f) * scale;
  const float bottom = height - GetBottomInset() - 24;
  return {right - kWidths[button] * scale, bottom - 27.5f * scale, right, bottom};
}

void Zarvine::ClearLinkTargetHover() {
  if (linkMode.IsLinking() || linkMode.hoveredTarget == -1) return;
  linkMode.hoveredTarget = -1;
  linkMode.hoverX = linkMode.hoverY = -1;
  for (IControl* overlay : {linkMode.linkOverlay, linkMode.intensityOverlay}) {
    if (overlay) overlay->SetDirty(false);
  }
}

}  // namespace zarvine
