#include "ui/kit/CompactIcons.h"

#include <cmath>
#include <numbers>

namespace zarvine {

namespace {

constexpr float kPi = std::numbers::pi_v<float>;
constexpr StrokeStyle kRound{.cap = LineCap::Round, .join = LineJoin::Round};

// White keys within their frame, and black ones that reach down from its top.
void DrawKeys(IGraphics& g, const IRECT& r, const IColor& colour, int keys, float line) {
  const float width = r.Width() / float(keys);
  g.DrawRoundRect(colour, r, 1.5f * line, line);
  for (int key = 1; key < keys; ++key) {
    const float x = r.L + float(key) * width;
    g.DrawLine(colour, x, r.T, x, r.B, line);
    g.FillRect(colour, {x - 0.3f * width, r.T, x + 0.3f * width, r.T + 0.55f * r.Height()});
  }
}

}  // namespace

void DrawGearIcon(IGraphics& g, const IRECT& place, const IColor& colour) {
  constexpr int kTeeth = 8;
  constexpr float kRoot = 0.2827f, kTip = 0.1767f;  // half a tooth, in radians
  const float outer = 0.37f * place.Width(), inner = 0.72f * outer;
  const auto corner = [&](float angle, float radius, bool first) {
    const float x = place.CentreX() + radius * std::cos(angle);
    const float y = place.CentreY() + radius * std::sin(angle);
    first ? g.PathMoveTo(x, y) : g.PathLineTo(x, y);
  };
  for (int tooth = 0; tooth < kTeeth; ++tooth) {
    const float angle = 2 * kPi * float(tooth) / kTeeth - kPi / 2;
    corner(angle - kRoot, inner, tooth == 0);
    corner(angle - kTip, outer, false);
    corner(angle + kTip, outer, false);
    corner(angle + kRoot, inner, false);
  }
  g.PathClose();
  const float line = 0.065f * place.Width();
  g.PathStroke(colour, line, kRound);
  g.DrawCircle(colour, place.CentreX(), place.CentreY(), 0.38f * outer, line);
}

void DrawSpectrumIcon(IGraphics& g, const IRECT& place, const IColor& colour) {
  constexpr float kLengths[] = {0.75f, 0.6f, 0.95f, 0.4f};
  const float s = place.Width(), pitch = 0.2f * s, bar = 0.115f * s, right = place.R - 0.13f * s;
  float y = place.CentreY() - 1.5f * pitch;
  for (const float length : kLengths) {
    const IRECT r{right - 0.76f * s * length, y - bar / 2, right, y + bar / 2};
    g.FillRoundRect(colour, r, bar / 2);
    y += pitch;
  }
}

void DrawWarningIcon(IGraphics& g, const IRECT& place, const IColor& colour) {
  const float x = place.CentreX(), y = place.CentreY() + 0.03f * place.Width();
  const float d = 0.42f * place.Width(), line = 0.17f * d;
  g.PathMoveTo(x, y - 0.95f * d);
  g.PathLineTo(x + d, y + 0.75f * d);
  g.PathLineTo(x - d, y + 0.75f * d);
  g.PathClose();
  g.PathStroke(colour, line, kRound);
  g.DrawLine(colour, x, y - 0.36f * d, x, y + 0.2f * d, 1.2f * line);
  g.FillCircle(colour, x, y + 0.46f * d, 0.8f * line);
}

void DrawKeyboardIcon(IGraphics& g, const IRECT& place, const IColor& colour) {
  const float s = place.Width();
  DrawKeys(g, place.Grow(-0.06f * s, -0.22f * s), colour, 4, 0.07f * s);
}

void DrawBigKeysIcon(IGraphics& g, const IRECT& place, const IColor& colour) {
  const float s = place.Width();
  DrawKeys(g, place.Grow(-0.1f * s), colour, 2, 0.07f * s);
}

void DrawMacrosIcon(IGraphics& g, const IRECT& place, const IColor& colour) {
  const float radius = 0.17f * place.Width(), line = 0.07f * place.Width();
  for (const float side : {-1.0f, 1.0f}) {
    for (const float row : {-1.0f, 1.0f}) {
      const float x = place.CentreX() + side * 1.5f * radius;
      const float y = place.CentreY() + row * 1.5f * radius;
      g.DrawCircle(colour, x, y, radius, line);
      g.DrawLine(colour, x, y, x, y - radius, line);
    }
  }
}

void DrawRescanIcon(IGraphics& g, const IRECT& place, const IColor& colour, float degrees) {
  constexpr float kSweep = 140, kStart = 20;
  const float x = place.CentreX(), y = place.CentreY(), s = place.Width(), radius = 0.32f * s;
  const float head = 0.15f * s;
  for (const float half : {0.0f, 180.0f}) {
    const float from = half + degrees + kStart, to = from + kSweep;
    g.DrawArc(colour, x, y, radius, from, to, 0.075f * s);
    const float end = to * kPi / 180;                         // 0 is up, clockwise
    const float outX = std::sin(end), outY = -std::cos(end);  // away from the middle
    const float tipX = x + radius * outX - head * 1.2f * outY;
    const float tipY = y + radius * outY + head * 1.2f * outX;
    g.FillTriangle(colour, tipX, tipY, x + (radius + head) * outX, y + (radius + head) * outY,
                   x + (radius - head) * outX, y + (radius - head) * outY);
  }
}

}  // namespace zarvine
