/*
 * A triangular switch that has no place of its own when drawn or hit: both ask Triangle(), which
 * works it out anew from the knob's current rectangle and scale. So anchorKnob must be set before
 * either happens.
 */
#include "ui/oscillator/TriangularAGButton.h"

#include "ui/oscillator/ModulatableKnob.h"

namespace zarvine {

TriangularAGButton::TriangularAGButton(const IRECT& knobCell, int param)
    : BlockWidget(GlideTriangle::PlaceAround(knobCell), param) {
  mDblAsSingleClick = true;
}

GlideTriangle TriangularAGButton::Triangle() const {
  const IRECT& knob = anchorKnob->mWidgetRECT;
  return {knob.CentreX(), knob.CentreY(), anchorKnob->LayoutScale()};
}

void TriangularAGButton::OnMouseDown(float, float, const IMouseMod& mod) {
  ToggleSwitch(*this, mod);
}

bool TriangularAGButton::IsHit(float x, float y) const {
  return BlockWidget::IsHit(x, y) && Triangle().Contains(x, y);
}

void TriangularAGButton::Draw(IGraphics& g) { Triangle().Draw(g, GetValue() >= 0.5, mMouseIsOver); }

}  // namespace zarvine
