/*
 * One choice among several that share a parameter: a press writes this button's own style, and the
 * lamp is lit while the parameter's value, rounded, equals that style.
 */
#include "ui/oscillator/VCFStyleButton.h"

#include <cmath>

#include "framework/core/IParam.h"
#include "ui/kit/BlockButtons.h"

namespace zarvine {

VCFStyleButton::VCFStyleButton(const IRECT& r, int param, int filterStyle, const std::string& label)
    : BlockWidget(r, param), mFilterStyle(filterStyle), mLabel(label), mHeight(r.Height()) {
  mDblAsSingleClick = true;
}

void VCFStyleButton::OnMouseDown(float, float, const IMouseMod& mod) {
  SetValueFromUserInput(GetParam()->Normalize(mFilterStyle));
  if (IsForAllOscillators(*this, mod)) SetParamOnAllOscillators(*this, GetValue());
}

void VCFStyleButton::Draw(IGraphics& g) {
  const bool on = std::lround(GetParam()->Plain(GetValue())) == mFilterStyle;
  // The current height over the height at construction gives the zoom.
  DrawLampSwitch(g, mRECT, {mLabel.c_str(), on, mMouseIsOver, mRECT.Height() / mHeight});
}

}  // namespace zarvine
