// Where the main window's panels begin and end, in unscaled units.
#include <algorithm>

#include "framework/graphics/IControl.h"
#include "framework/graphics/IGraphics.h"
#include "persistence/PanelState.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "ui/modulation/MacroOverlay.h"
#include "ui/modulation/PerformanceOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

using iplug::igraphics::IControl;
using iplug::igraphics::IRECT;

constexpr float kNarrow = 680;  // below it the bottom panel takes a second row

bool IsShown(const IControl* panel) { return panel && !panel->IsHidden(); }

// `place` counts from the right.
IRECT CornerButton(const Zarvine& plugin, int place, float width, float height) {
  const float wanted = plugin.HasFocusedOscillator() ? 400.0f : 307.5f;
  const float scale = std::min(1.0f, std::max(1.0f, width - 26) / wanted);
  constexpr float kWidths[] = {62.5f, 75, 85, 85}, kGap = 7.5f, kHeight = 27.5f;
  float right = width - 18;
  for (int i = 0; i < place; ++i) right -= (kWidths[i] + kGap) * scale;
  const float bottom = height - plugin.GetBottomInset() - 24;
  return {right - kWidths[place] * scale, bottom - kHeight * scale, right, bottom};
}

}  // namespace

float Zarvine::GetTopPanelHeight() const {
  if (settings.hideTopPanel == 0) return 130;
  const float scale = GetUI() ? GetUI()->DrawScale() : 1;
  return (settings.hideTopPanel == 2 ? 28.0f : 58.0f) / (scale > 0.01f ? scale : 1);
}

float Zarvine::GetTopInset() const {
  const float top = GetTopPanelHeight();
  const IControl* macros = editor ? editor->macroPanel : nullptr;
  return IsShown(macros) ? std::max(top, macros->mRECT.B) : top;
}

float Zarvine::GetBottomPanelHeight() const {
  const float width = GetUI() ? float(GetUI()->Width()) : panels.lastLayoutWidth;
  return (settings.hideBottomPanel ? 30.0f : 130.0f) + (width < kNarrow ? 26.0f : 0.0f);
}

float Zarvine::GetBottomInset() const {
  const IControl* sources = editor ? editor->performancePanel : nullptr;
  const float height = IsShown(sources) ? sources->mRECT.Height() : 0;
  return GetBottomPanelHeight() + std::max(height, 0.0f);
}

IRECT Zarvine::GetScaleMenuButtonRect(float width, float height) const {
  return CornerButton(*this, 0, width, height);
}
IRECT Zarvine::GetVideoSynthButtonRect(float width, float height) const {
  return CornerButton(*this, 1, width, height);
}
IRECT Zarvine::GetMidiSeqButtonRect(float width, float height) const {
  return CornerButton(*this, 2, width, height);
}
IRECT Zarvine::GetUnfocusButtonRect(float width, float height) const {
  return CornerButton(*this, 3, width, height);
}

}  // namespace zarvine
