/*
 * Lets a vertical drag turn the value, on top of the typing and wheel of ValueField. A press opens
 * a change gesture with the host, drags set values inside it, and a release or cancelled touch
 * closes it. A release without a real drag counts as a click and opens the text entry.
 */
#include "ui/main/SwingControl.h"

#include <cmath>

#include "framework/core/PluginBase.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

constexpr double kStep = 0.5, kFineStep = 0.1;  // per cent for a unit of the hand's way
constexpr double kLeastSwing = 0.05;            // a smaller one isn't shown

}  // namespace

void SwingControl::OnMouseDown(float, float y, const IMouseMod&) {
  mPressY = y;
  mPressed = true;
  mDragged = false;
  GetDelegate()->BeginInformHostOfParamChangeFromUI(GetParamIdx());
}

void SwingControl::OnMouseDrag(float, float y, float, float dY, const IMouseMod& mod) {
  // Once set, this stays set, so a drag that returns to where it began doesn't end as a click.
  mDragged = mDragged || std::fabs(y - mPressY) > 2;
  // Upward movement has a negative dY and raises the value: 10 units up add 5, or 1 with mod.S
  // held.
  SetPlain(Plain() - dY * (mod.S ? kFineStep : kStep));
}

void SwingControl::EndDrag() {
  // Each begin gets one end, even if a release follows a cancelled touch.
  if (mPressed) GetDelegate()->EndInformHostOfParamChangeFromUI(GetParamIdx());
  mPressed = false;
}

void SwingControl::OnMouseUp(float, float, const IMouseMod&) {
  // The gesture is closed first, so the text entry doesn't open inside it.
  EndDrag();
  if (!mDragged) OpenEntry();
}

void SwingControl::OnTouchCancelled(float, float, const IMouseMod&) { EndDrag(); }

std::string SwingControl::EditedText() const { return std::to_string(std::lround(Plain())); }

std::string SwingControl::Text() const {
  return (mRECT.Width() < 68 ? "SW " : "SWING ") + EditedText() + "%";
}

SwingControl::Look SwingControl::GetLook() const {
  if (Plain() > kLeastSwing) {
    if (mMouseIsOver) return {{255, 28, 100, 148}, {255, 120, 220, 255}, kWhite, 1.2f};
    return {{255, 18, 76, 118}, {255, 70, 175, 235}, kWhite, 1.2f};
  }
  if (mMouseIsOver) return {{255, 60, 60, 65}, {255, 110, 110, 125}, kWhite};
  return ValueField::GetLook();
}

}  // namespace zarvine
