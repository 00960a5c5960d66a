#include "ui/oscillator/CopyButton.h"

#include "persistence/CopyOrPaste.h"
#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/kit/CopyFace.h"
#include "ui/shell/Editor.h"

namespace zarvine {

CopyButton::CopyButton(const IRECT& r, int oscillator, OscillatorPart::Kind kind, int lfo)
    : BlockWidget(r), mPart{kind, oscillator, lfo} {
  mDblAsSingleClick = true;
}

void CopyButton::OnMouseDown(float, float, const IMouseMod&) {
  CopyOrPaste(PluginOf(*this), mPart);
}

void CopyButton::Draw(IGraphics& g) {
  const Zarvine& plugin = PluginOf(*this);
  DrawCopyFace(g, mRECT, mPart, plugin.panels.copied, mMouseIsOver);
  if (mPart.kind != kShape) return;
  const IColor shade = GetOscillatorDimAlpha(plugin, mPart.oscillator);
  if (shade.A > 0) g.FillRoundRect(shade, mRECT, 2);
}

}  // namespace zarvine
