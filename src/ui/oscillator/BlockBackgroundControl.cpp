#include "ui/oscillator/BlockBackgroundControl.h"

#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"

namespace zarvine {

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
  const PanelState& panels = plugin.panels;
  const bool outOfFocus = panels.focusedOscillator >= 0 && !(panels.focusMask >> mOscillator & 1);
  if (outOfFocus || plugin.ParamValue(ParamIndex::Block(mOscillator, kSlotOscOn)) < 0.5) {
    g.FillRect({120, 0, 0, 0}, mRECT);
  }
}

}  // namespace zarvine
