#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// A knob as links are drawn onto it. Angles in degrees, 0 = up.
struct KnobFace {
  float x, y, radius, scale;
  float fromAngle, toAngle;
  float value;  // 0..1
};

// A ring around a knob for each link that moves it: how far the source reaches, and where it is.
class LinkRings {
 public:
  LinkRings(IGraphics& g, const KnobFace& knob) : mGraphics(g), mKnob(knob) {}

  // Rings inside the knob's face are those of its own oscillator. `depth` is a part of the knob's
  // whole turn, `source` the present value, -1..1.
  void Draw(const IColor& colour, bool inside, float depth, float source);
  // The same where the way isn't as long to both sides. All are positions of the knob, 0..1.
  void DrawBetween(const IColor& colour, bool inside, float from, float to, float now);

 private:
  IGraphics& mGraphics;
  const KnobFace mKnob;
  int mInner = 0, mOuter = 0;  // drawn so far
};

// While a source is on its way: a press would remove its link to this knob ...
void DrawLinkedCross(IGraphics& g, const KnobFace& knob, const IColor& colour);
// ... or a drop would make one. `picked`: the source was chosen before.
void DrawLinkHalo(IGraphics& g, const KnobFace& knob, const IColor& colour, bool picked);

// The line from the source's handle to the pointer. Else it was picked, and waits for a click.
void DrawSourceOnItsWay(IGraphics& g, const IColor& colour, float fromX, float fromY, float toX,
                        float toY, bool dragged);

// The cross that removes a link. `alpha` 0..1: it grows as its popup appears.
void DrawRemoveCross(IGraphics& g, float x, float y, float scale, float alpha, bool hovered);

}  // namespace zarvine
