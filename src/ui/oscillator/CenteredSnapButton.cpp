#include "ui/oscillator/CenteredSnapButton.h"

#include <cmath>

#include "ui/kit/BlockButtons.h"

namespace zarvine {

namespace {

constexpr float kDiameter = 19.33f, kKnobCentre = 48.75f;  // below the top of the knob's cell

IRECT PlaceOn(const IRECT& knobCell) {
  const float x = knobCell.CentreX(), y = knobCell.T + kKnobCentre;
  return IRECT{x, y, x, y}.Grow(kDiameter / 2);
}

}  // namespace

CenteredSnapButton::CenteredSnapButton(const IRECT& knobCell, int param, const std::string& label)
    : BlockWidget(PlaceOn(knobCell), param), mLabel(label) {
  mDblAsSingleClick = true;
}

void CenteredSnapButton::OnMouseDown(float, float, const IMouseMod& mod) {
  ToggleSwitch(*this, mod);
}

bool CenteredSnapButton::IsHit(float x, float y) const {
  return BlockWidget::IsHit(x, y) &&
         std::hypot(x - mRECT.CentreX(), y - mRECT.CentreY()) <= mRECT.Width() / 2;
}

void CenteredSnapButton::Draw(IGraphics& g) {
  DrawSnapFace(g, mRECT, mLabel, GetValue() >= 0.5, mMouseIsOver);
}

}  // namespace zarvine
