#include "ui/oscillator/TriangularAGButton.h"

#include <algorithm>
#include <cmath>

#include "ui/oscillator/ModulatableKnob.h"

namespace zarvine {

namespace {

// At scale 1, from the middle of the knob.
constexpr float kKnobRadius = 23.75f, kKnobCentre = 48.75f;
constexpr struct {
  float x, y, radius;
} kCorners[] = {{15.5f, -18.25f, 4}, {60, 24, 18}, {-2, 24, 4}};

IRECT PlaceAround(const IRECT& knobCell) {
  const float x = knobCell.CentreX(), y = knobCell.T + kKnobCentre;
  return IRECT{x - kKnobRadius, y - kKnobRadius, x + kCorners[1].x, y + kCorners[1].y}.Grow(8);
}

}  // namespace

TriangularAGButton::TriangularAGButton(const IRECT& knobCell, int param)
    : BlockWidget(PlaceAround(knobCell), param) {
  mDblAsSingleClick = true;
}

void TriangularAGButton::OnMouseDown(float, float, const IMouseMod& mod) {
  ToggleSwitch(*this, mod);
}

TriangularAGButton::Corner TriangularAGButton::CornerAt(int index) const {
  const IRECT& knob = anchorKnob->mWidgetRECT;
  const auto& corner = kCorners[index];
  const float s = anchorKnob->LayoutScale();
  return {knob.CentreX() + corner.x * s, knob.CentreY() + corner.y * s, corner.radius * s};
}

bool TriangularAGButton::IsHit(float x, float y) const {
  if (!BlockWidget::IsHit(x, y)) return false;
  const IRECT& knob = anchorKnob->mWidgetRECT;
  const float reach = (kKnobRadius + 4) * anchorKnob->LayoutScale();
  if (std::hypot(x - knob.CentreX(), y - knob.CentreY()) < reach) return false;
  for (int i = 0; i < 3; ++i) {  // the corners run clockwise
    const Corner a = CornerAt(i), b = CornerAt((i + 1) % 3);
    if ((b.x - a.x) * (y - a.y) - (b.y - a.y) * (x - a.x) < 0) return false;
  }
  return true;
}

void TriangularAGButton::TracePath(IGraphics& g, float offset) const {
  g.PathClear();
  for (int i = 0; i < 3; ++i) {
    const Corner before = CornerAt((i + 2) % 3), corner = CornerAt(i),
                 after = CornerAt((i + 1) % 3);
    // The curve leaves both edges where a circle of that radius would touch them.
    const auto towards = [&](const Corner& other) {
      const float dX = other.x - corner.x, dY = other.y - corner.y, length = std::hypot(dX, dY);
      return Corner{dX / length, dY / length, length};
    };
    const Corner a = towards(before), b = towards(after);
    const float half = std::acos(std::clamp(a.x * b.x + a.y * b.y, -1.0f, 1.0f)) / 2;
    const float cut =
        std::min({corner.radius / std::tan(half), 0.45f * a.radius, 0.45f * b.radius});
    const float x = corner.x + offset, y = corner.y + offset, bend = cut * 0.45f;
    const float fromX = x + a.x * cut, fromY = y + a.y * cut;
    i == 0 ? g.PathMoveTo(fromX, fromY) : g.PathLineTo(fromX, fromY);
    g.PathCubicTo(x + a.x * bend, y + a.y * bend, x + b.x * bend, y + b.y * bend, x + b.x * cut,
                  y + b.y * cut);
  }
  g.PathClose();
}

void TriangularAGButton::Draw(IGraphics& g) {
  const float s = anchorKnob->LayoutScale();
  const bool on = GetValue() >= 0.5;
  TracePath(g, 5 * s);
  g.PathFill({60, 0, 0, 0});
  TracePath(g, 0);
  if (on) {
    g.PathFill(mMouseIsOver ? IColor{255, 255, 190, 60} : IColor{255, 255, 140, 20});
  } else {
    g.PathFill(mMouseIsOver ? IColor{220, 240, 140, 30} : IColor{180, 230, 120, 20});
  }
  const Corner corner = CornerAt(1);
  const float x = corner.x - 28 * s, y = corner.y - 10 * s;
  const IRECT box = IRECT{x, y, x, y}.Grow(14 * s, 8 * s);
  g.DrawText({.size = 13 * s, .colour = IColor::Opaque(0, 0, 0), .font = "Roboto-Bold"}, "AG", box);
}

}  // namespace zarvine
