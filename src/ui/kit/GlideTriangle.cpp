/*
 * Places, hit-tests and paints a rounded triangle that is partly covered by a round knob. The
 * geometry is kept once, at scale 1 and relative to the knob's middle, and CornerAt turns it into
 * window coordinates for both hit test and drawing. PlaceAround and In are inverses: one makes a
 * control's rectangle from the knob's cell, the other finds the knob's middle again from that
 * rectangle.
 */
#include "ui/kit/GlideTriangle.h"

#include <algorithm>
#include <cmath>

#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

// At scale 1, from the middle of the knob.
constexpr float kKnobRadius = 23.75f, kAround = 8;
// Contains relies on the clockwise order, and PlaceAround takes the right and bottom extent from
// the entry with index 1. Moving another corner farther out would need a change there too.
constexpr struct {
  float x, y, radius;
} kCorners[] = {{15.5f, -18.25f, 4}, {60, 24, 18}, {-2, 24, 4}};

}  // namespace

// For a knob middle at (100, 100) this gives left 68.25, top 68.25, right 168 and bottom 132. The
// margin leaves room for the shadow, which is shifted by 5.
IRECT GlideTriangle::PlaceAround(const IRECT& knobCell) {
  const float x = knobCell.CentreX(), y = knobCell.T + kKnobCentre;
  return IRECT{x - kKnobRadius, y - kKnobRadius, x + kCorners[1].x, y + kCorners[1].y}.Grow(
      kAround);
}

// Undoes PlaceAround: a left edge of 68.25 plus 8 plus 23.75 is 100 again. A change to one of the
// two must be made in the other.
GlideTriangle GlideTriangle::In(const IRECT& place) {
  return {place.L + kAround + kKnobRadius, place.T + kAround + kKnobRadius, 1};
}

GlideTriangle::Corner GlideTriangle::CornerAt(int index) const {
  const auto& corner = kCorners[index];
  return {x + corner.x * scale, y + corner.y * scale, corner.radius * scale};
}

// The disc of the knob, 4 units wider than drawn, is cut out first so that clicks near its rim
// don't switch the triangle.
bool GlideTriangle::Contains(float px, float py) const {
  if (std::hypot(px - x, py - y) < (kKnobRadius + 4) * scale) return false;
  for (int i = 0; i < 3; ++i) {  // the corners run clockwise
    const Corner a = CornerAt(i), b = CornerAt((i + 1) % 3);
    // With y pointing down, a point inside lies on the positive side of every edge of a clockwise
    // triangle. The sharp corners count, not the rounded ones.
    if ((b.x - a.x) * (py - a.y) - (b.y - a.y) * (px - a.x) < 0) return false;
  }
  return true;
}

void GlideTriangle::TracePath(IGraphics& g, float offset) const {
  g.PathClear();
  for (int i = 0; i < 3; ++i) {
    const Corner before = CornerAt((i + 2) % 3), corner = CornerAt(i),
                 after = CornerAt((i + 1) % 3);
    // The curve leaves both edges where a circle of that radius would touch them.
    const auto towards = [&](const Corner& other) {
      // The result is a unit vector in x and y, with the distance to the other corner in the field
      // radius.
      const float dX = other.x - corner.x, dY = other.y - corner.y, length = std::hypot(dX, dY);
      return Corner{dX / length, dY / length, length};
    };
    const Corner a = towards(before), b = towards(after);
    // Rounding may push the dot product slightly past 1, where acos would give NaN.
    const float half = std::acos(std::clamp(a.x * b.x + a.y * b.y, -1.0f, 1.0f)) / 2;
    // Each cut takes at most 45 percent of an edge, so two neighbours can't overlap. The corner
    // with radius 18 has a half angle of about 21.8 degrees and would need 45 units; its shorter
    // edge of 61.4 limits it to 27.6.
    const float cut =
        std::min({corner.radius / std::tan(half), 0.45f * a.radius, 0.45f * b.radius});
    const float atX = corner.x + offset, atY = corner.y + offset, bend = cut * 0.45f;
    const float fromX = atX + a.x * cut, fromY = atY + a.y * cut;
    i == 0 ? g.PathMoveTo(fromX, fromY) : g.PathLineTo(fromX, fromY);
    g.PathCubicTo(atX + a.x * bend, atY + a.y * bend, atX + b.x * bend, atY + b.y * bend,
                  atX + b.x * cut, atY + b.y * cut);
  }
  g.PathClose();
}

void GlideTriangle::Draw(IGraphics& g, bool on, bool hovered) const {
  const float s = scale;
  // The shadow must be painted first, or it would darken the triangle.
  TracePath(g, 5 * s);
  g.PathFill({60, 0, 0, 0});
  TracePath(g, 0);
  if (on) {
    g.PathFill(hovered ? IColor{255, 255, 190, 60} : IColor{255, 255, 140, 20});
  } else {
    g.PathFill(hovered ? IColor{220, 240, 140, 30} : IColor{205, 230, 120, 20});
  }
  const Corner corner = CornerAt(1);
  const float middle = corner.x - 24.5f * s, line = corner.y - 8 * s;
  const IRECT box = IRECT{middle, line, middle, line}.Grow(14 * s, 8 * s);
  g.DrawText(Bold(13 * s, kBlack), "AG", box);
}

}  // namespace zarvine
