#include "ui/oscillator/ForwardingToggleControl.h"

#include "ui/kit/CompactButton.h"
#include "ui/oscillator/ModulatorGainFader.h"

namespace zarvine {

namespace {

const IColor kThirdStateColour = IColor::Opaque(185, 164, 252);

}  // namespace

ForwardingToggleControl::ForwardingToggleControl(const IRECT& r, int param, const IVStyle& style,
                                                 const std::string& offText,
                                                 const std::string& onText)
    : BlockWidget(r, param, "", style, offText, onText),
      mHeight(std::max(r.Height(), 1.0f)),
      mShadowOffset(style.shadowOffset) {}

void ForwardingToggleControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  // A finger can't hover: it opens the fader of a switch that is on.
  if (gainFader && mod.touch != 0) {
    if (IsOn()) return gainFader->TogglePinned();
    gainFader->Pin(false);
  }
  BlockWidget::OnMouseDown(x, y, mod);
  if (IsForAllOscillators(*this, mod)) SetParamOnAllOscillators(*this, GetValue());
}

void ForwardingToggleControl::OnMouseOver(float x, float y, const IMouseMod& mod) {
  BlockWidget::OnMouseOver(x, y, mod);
  if (gainFader) gainFader->HoverAnchor(true);
}

void ForwardingToggleControl::OnMouseOut() {
  BlockWidget::OnMouseOut();
  if (gainFader) gainFader->HoverAnchor(false);
}

void ForwardingToggleControl::OnResize() {
  mScale = mRECT.Height() / mHeight;
  mStyle.shadowOffset = mShadowOffset * mScale;
  BlockWidget::OnResize();
}

void ForwardingToggleControl::DrawValue(IGraphics& g) {
  // More light isn't seen on the white face of a switch that is on.
  if (mMouseIsOver) {
    g.DrawRect(CompactButtonPalette(false, true).outline, ButtonFace().Grow(-0.75f * mScale),
               1.5f * mScale);
  }
  IText text = mStyle.valueText;
  text.size *= mScale;
  DrawOnButton(g, text, StateText());
}

ThreeStateToggle::ThreeStateToggle(const IRECT& r, int param, const IVStyle& style,
                                   const Texts& texts)
    : ForwardingToggleControl(r, param, style, texts[0], texts[1]),
      mTexts(texts),
      mOnColour(style.pressed) {}

void ThreeStateToggle::DrawWidget(IGraphics& g) {
  mStyle.pressed = State() == 2 ? kThirdStateColour : mOnColour;
  ForwardingToggleControl::DrawWidget(g);
}

}  // namespace zarvine
