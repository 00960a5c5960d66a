/*
 * Shows a parameter in a rounded box and changes it by wheel or typed text. Both ways work in the
 * parameter's own units and meet in SetPlain, which brings the value into range and normalizes it.
 * Subclasses supply the texts and may replace the look or the mouse handling.
 */
#include "ui/main/ValueField.h"

#include <algorithm>
#include <optional>

#include "framework/core/IParam.h"
#include "framework/os/Text.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

ValueField::ValueField(const IRECT& r, int param, double wheelStep)
    : IControl(r, param), mWheelStep(wheelStep) {
  mTextEntryLength = 8;
  mDblAsSingleClick = true;
}

double ValueField::Plain() const { return GetParam()->Value(); }

void ValueField::SetPlain(double value) {
  const IParam& param = *GetParam();
  // With a range of 0 to 100, a step to 103 is passed on as 100.
  SetValueFromUserInput(param.Normalize(std::clamp(value, param.Min(), param.Max())));
}

void ValueField::OnMouseDown(float, float, const IMouseMod&) { OpenEntry(); }

void ValueField::OnMouseWheel(float, float, const IMouseMod& mod, float notches) {
  if (mod.sideways) return;
  if (const int steps = mWheel.Take(notches)) SetPlain(Plain() + steps * mWheelStep);
}

void ValueField::OpenEntry() {
  GetUI()->ReleaseMouseCapture();
  GetUI()->CreateTextEntry(this, {.size = 16}, mRECT, EditedText());
}

void ValueField::OnTextEntryCompletion(const std::string& text) {
  if (text.empty()) return;
  const bool hasNumber = iplug::ParseTyped(text).has_value();
  // Text without any number counts as 0, which SetPlain then moves into the range. Text with a
  // number may still be refused by the parameter, and then nothing changes.
  const std::optional<double> value = hasNumber ? GetParam()->FromText(text) : 0;
  if (value) SetPlain(*value);
}

ValueField::Look ValueField::GetLook() const {
  if (mMouseIsOver) return {{255, 60, 60, 65}, {255, 80, 80, 90}, kWhite};
  return {{255, 40, 40, 45}, {255, 80, 80, 90}, {255, 200, 200, 200}};
}

void ValueField::Draw(IGraphics& g) {
  const Look look = GetLook();
  // Low boxes get fully round ends: a height of 16 gives a radius of 8.
  const float radius = std::min(10.0f, mRECT.Height() / 2);
  g.FillRoundRect(look.fill, mRECT, radius);
  g.DrawRoundRect(look.outline, mRECT, radius, look.outlineWidth);
  g.DrawText(Bold(13, look.text), Text(), mRECT);
}

}  // namespace zarvine
