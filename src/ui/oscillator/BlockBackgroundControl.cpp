#include "ui/oscillator/BlockBackgroundControl.h"

#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"

namespace zarvine {

bool IsBlockDark(const Zarvine& plugin, int oscillator) {
  const PanelState& panels = plugin.panels;
  const bool outOfFocus = panels.focusedOscillator >= 0 && !(panels.focusMask >> oscillator & 1);
  return outOfFocus || plugin.ParamValue(ParamIndex::Block(oscillator, kSlotOscOn)) < 0.5;
}

BlockBackgroundControl::BlockBackgroundControl(const IRECT& r, int oscillator, const IColor& colour,
                                               const IColor& routedColour)
    : ForwardingPanelControl(r, colour), mOscillator(oscillator), mRoutedColour(routedColour) {
  mIgnoreMouse = true;
}

void BlockBackgroundControl::OnAttached() { EditorOf(*this).idleListeners.push_back(this); }

void BlockBackgroundControl::OnIdleTick() {
  if (!mHide && PluginOf(*this).IsOscillatorRouted(mOscillator) != mShownRouted) SetDirty(false);
}

void BlockBackgroundControl::Draw(IGraphics& g) {
  const Zarvine& plugin = PluginOf(*this);
  mShownRouted = plugin.IsOscillatorRouted(mOscillator);
  g.FillRect(mShownRouted ? mRoutedColour : mColour, mRECT);
  if (mShownRouted && mFramed) g.DrawRect(IColor::Opaque(200, 130, 45), mRECT, 1.5f);
  if (IsBlockDark(plugin, mOscillator)) g.FillRect({120, 0, 0, 0}, mRECT);
}

BlockHeaderText::BlockHeaderText(const IRECT& r, int oscillator, const std::string& text,
                                 float size)
    : ForwardingTextControl(r, text, {.size = size, .font = "Roboto-Bold", .align = Align::Left}),
      mOscillator(oscillator) {}

void BlockHeaderText::Draw(IGraphics& g) {
  const int level = IsBlockDark(PluginOf(*this), mOscillator) ? 255 : 0;
  mStyle.colour = IColor::Opaque(level, level, level);
  ForwardingTextControl::Draw(g);
}

}  // namespace zarvine
