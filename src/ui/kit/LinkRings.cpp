/*
 * Draws the marks that links leave on and around a knob, and the line a source trails on its way
 * there. LinkRings keeps one knob and counts the rings drawn so far, so the order of calls decides
 * which link gets which ring. The free functions hold no state.
 */
#include "ui/kit/LinkRings.h"

#include <algorithm>
#include <cmath>

#include "ui/kit/EditorStyles.h"

namespace zarvine {

void LinkRings::Draw(const IColor& colour, bool inside, float depth, float source) {
  DrawBetween(colour, inside, mKnob.value - depth, mKnob.value + depth,
              mKnob.value + source * depth);
}

void LinkRings::DrawBetween(const IColor& colour, bool inside, float from, float to, float now) {
  const float s = mKnob.scale, sweep = mKnob.toAngle - mKnob.fromAngle;
  // Takes the next free ring: inside at radius, then radius - 3.5 * s; outside at radius + 5 * s,
  // then + 8.5 * s. The counter advances even if nothing is drawn.
  const float radius =
      mKnob.radius + s * (inside ? -3.5f * float(mInner++) : 5 + 3.5f * float(mOuter++));
  if (radius < 3 * s) return;
  const auto arc = [&](const IColor& shade, float first, float last) {
    const float a = mKnob.fromAngle + std::clamp(first, 0.0f, 1.0f) * sweep;
    const float b = mKnob.fromAngle + std::clamp(last, 0.0f, 1.0f) * sweep;
    if (std::fabs(b - a) <= 0.1f) return;
    // A negative depth swaps the ends: -0.25 at value 0.5 runs from 0.75 to 0.25, hence min and
    // max.
    mGraphics.DrawArc(shade, mKnob.x, mKnob.y, radius, std::min(a, b), std::max(a, b), 3 * s);
  };
  arc(colour.WithAlpha(40), from, to);
  arc(colour, mKnob.value, now);
}

void DrawLinkedCross(IGraphics& g, const KnobFace& knob, const IColor& colour) {
  const float x = knob.x, y = knob.y, arm = 0.4f * knob.radius;
  g.DrawLine(colour, x - arm, y - arm, x + arm, y + arm, 3 * knob.scale);
  g.DrawLine(colour, x + arm, y - arm, x - arm, y + arm, 3 * knob.scale);
}

void DrawLinkHalo(IGraphics& g, const KnobFace& knob, const IColor& colour, bool picked) {
  const float x = knob.x, y = knob.y, r = knob.radius, s = knob.scale;
  if (picked) {
    // These discs lie under the common one, so a picked source's halo grows denser towards the
    // centre.
    g.FillCircle(colour.WithAlpha(100), x, y, r - 4 * s);
    g.FillCircle(colour.WithAlpha(140), x, y, r - 8 * s);
  }
  g.FillCircle(colour.WithAlpha(60), x, y, r);
  g.DrawCircle(colour, x, y, r - 2 * s, 2 * s);
}

void DrawSourceOnItsWay(IGraphics& g, const IColor& colour, float fromX, float fromY, float toX,
                        float toY, bool dragged) {
  constexpr IColor kShadow{80, 0, 0, 0};
  constexpr float kRadius = 6;
  g.DrawLine(kShadow, fromX + 1, fromY + 1, toX + 1, toY + 1, 3);
  g.DrawLine(colour, fromX, fromY, toX, toY, 2.5f);
  g.FillCircle(kShadow, toX + 1, toY + 1, kRadius + 1);
  g.FillCircle(colour.WithAlpha(dragged ? 255 : 191), toX, toY, kRadius);
  g.DrawCircle(kWhite, toX, toY, kRadius, 1.5f);
}

void DrawRemoveCross(IGraphics& g, float x, float y, float scale, float alpha, bool hovered) {
  // At alpha 0.5 and scale 1 the arms reach 2.5 units. Hovering changes the colour, not this
  // growth.
  const float shown = std::clamp(alpha, 0.0f, 1.0f), half = 5 * scale * shown;
  const IColor colour =
      hovered ? IColor::Opaque(255, 0, 0) : IColor{int(shown * 180), 255, 255, 255};
  g.DrawLine(colour, x - half, y - half, x + half, y + half, 1.5f * scale);
  g.DrawLine(colour, x + half, y - half, x - half, y + half, 1.5f * scale);
}

}  // namespace zarvine
