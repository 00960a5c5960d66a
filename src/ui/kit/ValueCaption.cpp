#include "ui/kit/ValueCaption.h"

#include <cmath>

#include "framework/core/IParam.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

constexpr float kHeight = 22;  // for which the style's size is meant
const IColor kChangedColour = IColor::Opaque(255, 190, 130);

}  // namespace

ValueCaption::ValueCaption(const IRECT& r, int param, const IText& style)
    : ICaptionControl(r, param, style) {
  mDblAsSingleClick = true;
}

void ValueCaption::OnMouseDown(float, float, const IMouseMod&) {
  const IParam* param = GetParam();
  if (!param) return;
  if (param->DisplayTextCount() < 2) {
    GetUI()->CreateTextEntry(this, ScaledStyle(), mRECT, param->Display());
    return;
  }
  mMenu.Clear();
  for (int i = 0; i < param->DisplayTextCount(); ++i) {
    mMenu.AddItem(param->DisplayTextAt(i), i, IPopupMenu::CheckedIf(i == param->Int()));
  }
  ShowMenu(mMenu);
}

void ValueCaption::OnTextEntryCompletion(const std::string& text) {
  const std::optional<double> plain = GetParam()->FromText(text);
  if (plain) SetValueFromUserInput(GetParam()->Normalize(*plain));
}

IText ValueCaption::ScaledStyle() const {
  IText text = mStyle;
  text.size *= std::max(mRECT.Height() / kHeight, 1.0f);
  return text;
}

void ValueCaption::Draw(IGraphics& g) {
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
