#include "ui/oscillator/ForwardingCaptionControl.h"

#include <cmath>

#include "framework/core/IParam.h"
#include "ui/kit/EditorStyles.h"
#include "ui/oscillator/BlockWidget.h"
#include "ui/shell/Popups.h"

namespace zarvine {

namespace {

constexpr float kHeight = 22;  // for which the style's size is meant
const IColor kChangedColour = IColor::Opaque(255, 190, 130);

}  // namespace

ForwardingCaptionControl::ForwardingCaptionControl(const IRECT& r, int param, const IText& style)
    : ICaptionControl(r, param, style) {
  mDblAsSingleClick = true;
}

bool ForwardingCaptionControl::IsHit(float x, float y) const {
  return ICaptionControl::IsHit(x, y) && IsReachable(*this, y);
}

void ForwardingCaptionControl::OnMouseDown(float, float, const IMouseMod&) {
  const IParam* param = GetParam();
  if (!param) return;
  if (param->DisplayTextCount() < 2) {
    GetUI()->CreateTextEntry(this, ScaledStyle(), mRECT, param->Display());
    return;
  }
  mMenu.Clear();
  for (int i = 0; i < param->DisplayTextCount(); ++i) {
    mMenu.AddItem(param->DisplayTextAt(i), i, i == param->Int() ? IPopupMenu::kChecked : 0);
  }
  ShowPopupMenuForControl(*this, mMenu, mRECT);
}

void ForwardingCaptionControl::OnTextEntryCompletion(const std::string& text, int) {
  const std::optional<double> plain = GetParam()->FromText(text);
  if (plain) SetValueFromUserInput(GetParam()->Normalize(*plain));
}

void ForwardingCaptionControl::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  ForwardMouseWheelToScroll(*this, x, y, mod, notches);
}

IText ForwardingCaptionControl::ScaledStyle() const {
  IText text = mStyle;
  text.size *= std::max(mRECT.Height() / kHeight, 1.0f);
  return text;
}

void ForwardingCaptionControl::Draw(IGraphics& g) {
  const IParam* param = GetParam();
  if (!param) return;
  g.FillRect(kValueBoxColour, mRECT);
  g.DrawRect(kValueFrameColour, mRECT.Grow(-0.5f));
  if (IsBeingEdited()) return;
  IText text = ScaledStyle();
  if (std::fabs(GetValue() - param->DefaultNormalized()) > 1e-6) text.colour = kChangedColour;
  g.DrawText(text, Text(), mRECT);
}

}  // namespace zarvine
