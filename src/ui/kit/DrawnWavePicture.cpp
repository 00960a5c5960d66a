#include "ui/kit/DrawnWavePicture.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

constexpr float kPointReach = 26, kCurveReach = 24;
const IColor kWaveColour = IColor::Opaque(0, 255, 255);

IColor Grey(int level, int alpha = 255) { return {alpha, level, level, level}; }
}  // namespace

// ---- Grips ----

// In dense drawings they would cover the wave.
bool DrawnWavePicture::HasCurveHandle(int segment) const {
  constexpr float kLeastWidth = 40;
  const std::vector<ShapePoint>& points = shape.points;
  const ShapePoint& from = points[size_t(segment)];
  const ShapePoint& to = points[size_t(segment) + 1];
  return bends && view.ToX(to.x) - view.ToX(from.x) >= kLeastWidth;
}
float DrawnWavePicture::CurveHandleX(int segment) const {
  const std::vector<ShapePoint>& points = shape.points;
  return view.ToX((points[size_t(segment)].x + points[size_t(segment) + 1].x) / 2);
}
float DrawnWavePicture::CurveHandleY(int segment) const {
  const std::vector<ShapePoint>& points = shape.points;
  return view.ToY(shape.Lookup((points[size_t(segment)].x + points[size_t(segment) + 1].x) / 2));
}

DrawnWavePicture::Grip DrawnWavePicture::GripAt(float x, float y) const {
  const std::vector<ShapePoint>& points = shape.points;
  Grip grip;
  float nearest = kCurveReach;
  for (int i = 0; i + 1 < int(points.size()); ++i) {
    if (!HasCurveHandle(i) || !view.plot.Contains(CurveHandleX(i), CurveHandleY(i))) continue;
    const float distance = std::hypot(CurveHandleX(i) - x, CurveHandleY(i) - y);
    if (distance >= nearest) continue;
    nearest = distance;
    grip = {Grip::kCurve, i};
  }
  if (grip.kind == Grip::kNone) nearest = kPointReach;
  for (int i = 0; i < int(points.size()); ++i) {
    const float atX = view.ToX(points[size_t(i)].x), atY = view.ToY(points[size_t(i)].y);
    const float distance = std::hypot(atX - x, atY - y);
    if (distance > nearest || !view.plot.Contains(atX, atY)) continue;
    nearest = distance;
    grip = {Grip::kPoint, i};
  }
  return grip;
}

// ---- Drawing ----

void DrawnWavePicture::Draw(IGraphics& g, const Grip& hovered, const Grip& held) const {
  g.PathClipRegion(view.plot);
  DrawGrid(g);
  DrawWave(g);
  DrawCurveHandles(g, hovered, held);
  g.PathClipRegion();
  g.DrawRect(kWhite.WithAlpha(50), view.plot);
  DrawPoints(g, hovered, held);
}

void DrawnWavePicture::DrawGrid(IGraphics& g) const {
  const IRECT& plot = view.plot;
  const auto across = [&](const IColor& colour, double value) {
    const float y = view.ToY(value);
    if (y >= plot.T && y <= plot.B) g.DrawDottedLine(colour, plot.L, y, plot.R, y);
  };
  const auto down = [&](const IColor& colour, double position) {
    const float x = view.ToX(position);
    if (x >= plot.L && x <= plot.R) g.DrawDottedLine(colour, x, plot.T, x, plot.B);
  };
  if (snaps) {
    const IColor grid{25, 80, 140, 255};
    for (int i = 0; i <= 32; ++i) down(grid, i / 32.0);
    for (int i = -8; i <= 8; ++i) across(grid, i / 8.0);
  }
  for (int i = 0; i <= 4; ++i) down(kWhite.WithAlpha(50), i / 4.0);
  across(kWhite.WithAlpha(100), 0);
}

void DrawnWavePicture::DrawWave(IGraphics& g) const {
  const float left = std::max(view.plot.L, view.ToX(0));
  const float right = std::min(view.plot.R, view.ToX(1));
  g.PathMoveTo(left, view.ToY(shape.Lookup(std::clamp(view.PositionAt(left), 0.0, 1.0))));
  for (float x = left + 1; x < right; ++x) {
    g.PathLineTo(x, view.ToY(shape.Lookup(view.PositionAt(x))));
  }
  g.PathLineTo(right, view.ToY(shape.Lookup(std::clamp(view.PositionAt(right), 0.0, 1.0))));
  g.PathStroke(kWaveColour, 2.5f, {.join = LineJoin::Round});
}

void DrawnWavePicture::DrawLine(IGraphics& g, const ShapePoint& from, const ShapePoint& to) const {
  const float x = view.ToX(to.x), y = view.ToY(to.y);
  g.DrawLine(kWhite, view.ToX(from.x), view.ToY(from.y), x, y, 1.5f);
  g.FillCircle(kWhite, x, y, 5);
}

void DrawnWavePicture::DrawCurveHandles(IGraphics& g, const Grip& hovered, const Grip& held) const {
  const std::vector<ShapePoint>& points = shape.points;
  for (int i = 0; i + 1 < int(points.size()); ++i) {
    if (!HasCurveHandle(i)) continue;
    const ShapePoint& point = points[size_t(i)];
    const Grip grip{Grip::kCurve, i};
    const bool lit = hovered == grip || held == grip;
    const float x = CurveHandleX(i), y = CurveHandleY(i), half = lit ? 13 : 10;
    const IColor plain = point.sCurve ? IColor{200, 0, 160, 220} : IColor{190, 210, 110, 0};
    const IColor bright =
        point.sCurve ? IColor::Opaque(100, 200, 255) : IColor::Opaque(255, 150, 0);
    const auto outline = [&] {
      g.PathMoveTo(x, y - half);
      g.PathLineTo(x + half, y);
      g.PathLineTo(x, y + half);
      g.PathLineTo(x - half, y);
      g.PathClose();
    };
    outline();
    g.PathFill(lit ? bright : plain);
    outline();
    g.PathStroke(lit ? IColor::Opaque(255, 240, 120) : kWhite.WithAlpha(160), 1.5f);
    if (!lit) continue;
    char text[16];
    std::snprintf(text, sizeof text, "%c:%.2f", point.sCurve ? 'S' : bendName, point.curve);
    const IRECT box{x - 28, y - half - 20, x + 28, y - half - 4};
    g.FillRoundRect(Grey(20, 200), box, 3);
    g.DrawText(Bold(12, IColor::Opaque(255, 230, 120)), text, box);
  }
}

// Close together, as the pencil leaves them, they get smaller, so that the wave stays in sight.
void DrawnWavePicture::DrawPoints(IGraphics& g, const Grip& hovered, const Grip& held) const {
  const std::vector<ShapePoint>& points = shape.points;
  const auto distance = [&](size_t i) {  // to the next point, on the screen
    if (i + 1 >= points.size()) return 1000.0f;
    return std::hypot(view.ToX(points[i + 1].x) - view.ToX(points[i].x),
                      view.ToY(points[i + 1].y) - view.ToY(points[i].y));
  };
  for (size_t i = 0; i < points.size(); ++i) {
    const ShapePoint& point = points[i];
    const float x = view.ToX(point.x), y = view.ToY(point.y);
    if (!view.plot.Contains(x, y)) continue;  // those at the edge are drawn whole
    const Grip grip{Grip::kPoint, int(i)};
    const bool isHeld = held == grip, isHovered = hovered == grip;
    const float room = std::min(distance(i), i > 0 ? distance(i - 1) : 1000.0f);
    const float radius = isHovered || isHeld ? 13 : std::clamp(0.2f * room, 2.5f, 13.0f);
    if (isHovered && !isHeld) g.FillCircle({180, 255, 255, 100}, x, y, 18);
    g.FillCircle(isHeld ? IColor::Opaque(255, 255, 0) : kWhite, x, y, radius);
    if (isHeld) {
      g.DrawCircle(IColor::Opaque(255, 80, 0), x, y, 16, 2.5f);
    } else {
      g.DrawCircle(Grey(50, 180), x, y, radius, std::min(1.5f, 0.3f * radius));
    }
    if (std::fabs(point.curve) <= 0.05) continue;
    const float length = float(point.curve * 8 * view.zoomY);
    g.DrawLine({200, 255, 140, 0}, x, y, x, y - length, 2.5f);
  }
}

// ---- Buttons ----

void WaveEditorButton::Draw(IGraphics& g, const IRECT& r) const {
  g.FillRoundRect(fill, r, 3);
  g.DrawRoundRect(outline, r, 3, hovered ? 2 : 1);
  g.DrawText(Bold(size, kWhite), label, r);
}

WaveEditorButton PlainWaveButton(const char* label, float size, bool hovered) {
  return {label, size, hovered, Grey(hovered ? 120 : 80), Grey(150)};
}

WaveEditorButton WaveToolButton(const char* label, bool on, bool hovered) {
  if (on) return {label, 14, hovered, IColor::Opaque(55, 100, 55), IColor::Opaque(80, 200, 80)};
  return {label, 14, hovered, Grey(hovered ? 70 : 48), Grey(110)};
}

WaveEditorButton WaveNoiseButton(bool on, bool hovered) {
  if (!on) return WaveToolButton("Noise", false, hovered);
  return {"Noise", 14, hovered, IColor::Opaque(100, 55, 55), IColor::Opaque(220, 70, 70)};
}

void DrawNoiseAmount(IGraphics& g, const IRECT& r, double amount, bool on, bool hovered) {
  const int alpha = on ? 255 : 100;
  IText text{.size = 13, .colour = Grey(180, alpha), .align = Align::Right};
  g.DrawText(text, "Amp:", {r.L - 40, r.T, r.L - 4, r.B});
  g.FillRect(Grey(hovered ? 70 : 40, alpha), r);
  if (on) g.FillRect({100, 220, 70, 70}, {r.L, r.T, r.L + r.Width() * float(amount), r.B});
  g.DrawRect(Grey(130, alpha), r);
  char value[16];
  std::snprintf(value, sizeof value, "%.2f", amount);
  text.align = Align::Centre;
  text.colour = Grey(230, alpha);
  g.DrawText(text, value, r);
}

}  // namespace zarvine
