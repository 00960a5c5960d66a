/*
 * Gives the special switches of a block their places, the areas where they can be hit, and their
 * reaction to a press. Snap, glide and solo flip their own parameter, while the filter buttons
 * write their number into one they share. Drawing reads the value back, so changes from elsewhere
 * show as well.
 */
#include "fxedition/ui/block/BlockSwitches.h"

#include <cmath>

#include "framework/core/IParam.h"
#include "ui/kit/BlockButtons.h"

namespace fxedition {

namespace {

void Toggle(IControl& control) { control.SetValueFromUserInput(control.GetValue() < 0.5 ? 1 : 0); }

// The knob's centre lies kKnobCentre below the cell's top, not in the middle of the cell.
IRECT MiddleOf(const IRECT& knobCell) {
  constexpr float kRadius = 9.665f;
  const float x = knobCell.CentreX(), y = knobCell.T + GlideTriangle::kKnobCentre;
  return IRECT{x, y, x, y}.Grow(kRadius);
}

}  // namespace

// ---- "SN", "SG" ----

CenteredSnapButton::CenteredSnapButton(const IRECT& knobCell, int param, const std::string& label)
    : BlockWidget(MiddleOf(knobCell), param), mLabel(label) {}

void CenteredSnapButton::OnMouseDown(float, float, const IMouseMod&) { Toggle(*this); }

// Reaches further than the face, 12.5 against 9.665, which makes the small button easier to hit.
// The base isn't asked, so mHide has to be checked here.
bool CenteredSnapButton::IsHit(float x, float y) const {
  constexpr float kReach = 12.5f;
  return !mHide && std::hypot(x - mRECT.CentreX(), y - mRECT.CentreY()) <= kReach;
}

void CenteredSnapButton::Draw(IGraphics& g) {
  DrawSnapFace(g, mRECT, mLabel, GetValue() >= 0.5, mMouseIsOver);
}

// ---- "AG" ----

TriangularAGButton::TriangularAGButton(const IRECT& knobCell, int param)
    : BlockWidget(GlideTriangle::PlaceAround(knobCell), param) {}

GlideTriangle TriangularAGButton::Triangle() const { return GlideTriangle::In(mRECT); }

void TriangularAGButton::OnMouseDown(float, float, const IMouseMod&) { Toggle(*this); }

// The corners of the rectangle outside the triangle don't count.
bool TriangularAGButton::IsHit(float x, float y) const {
  return BlockWidget::IsHit(x, y) && Triangle().Contains(x, y);
}

void TriangularAGButton::Draw(IGraphics& g) { Triangle().Draw(g, GetValue() >= 0.5, mMouseIsOver); }

// ---- "S" ----

SoloButton::SoloButton(const IRECT& r, int block)
    : BlockView(r, block, FxParamLayout::Block(block, kSlotSolo)) {}

void SoloButton::OnIdleTick() {
  if (GetValue() >= 0.5) SetDirty(false);  // it pulses
}

void SoloButton::SetPressed(bool pressed) {
  mPressed = pressed;
  SetDirty(false);
}

void SoloButton::OnMouseDown(float, float, const IMouseMod&) { SetPressed(true); }
void SoloButton::OnTouchCancelled(float, float, const IMouseMod&) { SetPressed(false); }
// A press that is let go outside the button, or was cancelled before, changes nothing.
void SoloButton::OnMouseUp(float x, float y, const IMouseMod&) {
  if (mPressed && mRECT.Contains(x, y)) Toggle(*this);
  SetPressed(false);
}

void SoloButton::Draw(IGraphics& g) {
  DrawSoloFace(g, mPressed ? mRECT.Grow(-1.5f) : mRECT, GetValue() >= 0.5, mMouseIsOver);
}

// ---- Filter styles ----

void VCFStyleButton::OnMouseDown(float, float, const IMouseMod&) {
  // The parameter takes values from 0 to 1, so the style's number is converted first.
  SetValueFromUserInput(GetParam()->Normalize(mStyle));
}

void VCFStyleButton::Draw(IGraphics& g) {
  // Converting back gives a double that may miss the whole number slightly, hence the rounding.
  const bool on = std::lround(GetParam()->Plain(GetValue())) == mStyle;
  DrawLampSwitch(g, mRECT, {mLabel, on, mMouseIsOver, 1});
}

}  // namespace fxedition
