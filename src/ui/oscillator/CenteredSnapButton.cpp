#include "ui/oscillator/CenteredSnapButton.h"

#include <cmath>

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
  const bool on = GetValue() >= 0.5;
  const int off = mMouseIsOver ? 170 : 75, lit = mMouseIsOver ? 255 : 230;
  const int face = on ? lit : off, ink = on || mMouseIsOver ? 0 : 255;
  const float x = mRECT.CentreX(), y = mRECT.CentreY(), radius = mRECT.Width() / 2;
  g.FillCircle(IColor::Opaque(face, face, face), x, y, radius);
  g.DrawText({.size = 12.5f * mRECT.Width() / kDiameter,
              .colour = IColor::Opaque(ink, ink, ink),
              .font = "Roboto-Bold"},
             mLabel, mRECT);
}

}  // namespace zarvine
