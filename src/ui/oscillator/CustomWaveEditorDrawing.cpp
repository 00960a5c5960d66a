// How the editor of drawn waves looks.
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "ui/oscillator/CustomWaveEditor.h"

namespace zarvine {

namespace {

const IColor kWhite = IColor::Opaque(255, 255, 255);
const IColor kWaveColour = IColor::Opaque(0, 255, 255);

IColor Grey(int level, int alpha = 255) { return {alpha, level, level, level}; }
IText Bold(float size, const IColor& colour) {
  return {.size = size, .colour = colour, .font = "Roboto-Bold"};
}

}  // namespace

void CustomWaveEditor::Draw(IGraphics& g) {
  g.FillRect(Grey(40), mRECT);
  g.DrawRect(Grey(100), mRECT);
  DrawToolbar(g);
  DrawScrollBars(g);
  g.PathClipRegion(mView.plot);
  DrawGrid(g);
  DrawWave(g);
  DrawCurveHandles(g);
  g.PathClipRegion();
  g.DrawRect(kWhite.WithAlpha(50), mView.plot);
  DrawPoints(g);
}

void CustomWaveEditor::DrawButton(IGraphics& g, int part, const char* label, float size,
                                  const IColor& fill, const IColor& outline) const {
  const IRECT r = PartRect(part);
  g.FillRoundRect(fill, r, 3);
  g.DrawRoundRect(outline, r, 3, mHovered.part == part ? 2 : 1);
  g.DrawText(Bold(size, kWhite), label, r);
}

void CustomWaveEditor::DrawToolbar(IGraphics& g) const {
  const auto face = [this](int part, int plain, int hovered) {
    return Grey(mHovered.part == part ? hovered : plain);
  };
  constexpr const char* kTools[] = {"Pencil", "Line", "Bezier"};
  for (int tool = kPencil; tool <= kBezier; ++tool) {
    const bool active = tool == mTool;
    DrawButton(g, tool, kTools[tool], 14, active ? IColor::Opaque(55, 100, 55) : face(tool, 48, 70),
               active ? IColor::Opaque(80, 200, 80) : Grey(110));
  }
  DrawButton(g, kSnap, "Snap", 14, mSnap ? IColor::Opaque(55, 75, 120) : face(kSnap, 48, 70),
             mSnap ? IColor::Opaque(80, 140, 255) : Grey(110));
  DrawButton(g, kNoise, "Noise", 14, mNoise ? IColor::Opaque(100, 55, 55) : face(kNoise, 48, 70),
             mNoise ? IColor::Opaque(220, 70, 70) : Grey(110));
  for (const float x : {mRECT.L + 215, mRECT.L + 279.5f}) {
    g.DrawLine(Grey(200, 80), x, mRECT.T + 8, x, mRECT.T + 38);
  }

  const int alpha = mNoise ? 255 : 100;
  const IRECT amount = PartRect(kAmount);
  IText text{.size = 13, .colour = Grey(180, alpha), .align = Align::Right};
  g.DrawText(text, "Amp:", {amount.L - 40, amount.T, amount.L - 4, amount.B});
  g.FillRect(Grey(mHovered.part == kAmount ? 70 : 40, alpha), amount);
  if (mNoise) {
    const float right = amount.L + amount.Width() * float(mAmount);
    g.FillRect({100, 220, 70, 70}, {amount.L, amount.T, right, amount.B});
  }
  g.DrawRect(Grey(130, alpha), amount);
  char value[16];
  std::snprintf(value, sizeof value, "%.2f", mAmount);
  text.align = Align::Centre;
  text.colour = Grey(230, alpha);
  g.DrawText(text, value, amount);

  DrawButton(g, kZoomOut, "-", 18, face(kZoomOut, 60, 90), Grey(140));
  DrawButton(g, kZoomIn, "+", 18, face(kZoomIn, 60, 90), Grey(140));
  DrawButton(g, kResetView, "R", 18, face(kResetView, 60, 90), Grey(140));
  DrawButton(g, kReset, "Reset", 18, face(kReset, 80, 120), Grey(150));
  DrawButton(g, kDone, "Done", 18, face(kDone, 80, 120), Grey(150));
}

void CustomWaveEditor::DrawScrollBars(IGraphics& g) const {
  const auto bar = [&](const IRECT& track, const IRECT& thumb, int part, Drag drag) {
    const bool lit = mHovered.part == part || mDrag == drag;
    g.FillRoundRect(Grey(60, 40), track, 4);
    g.FillRoundRect(lit ? Grey(150) : Grey(95), thumb.Grow(-2), 4);
  };
  bar(mView.TrackX(), mView.ThumbX(), kBarX, Drag::kBarX);
  bar(mView.TrackY(), mView.ThumbY(), kBarY, Drag::kBarY);
}

void CustomWaveEditor::DrawGrid(IGraphics& g) const {
  const IRECT& plot = mView.plot;
  const auto across = [&](const IColor& colour, double value) {
    const float y = mView.ToY(value);
    if (y >= plot.T && y <= plot.B) g.DrawDottedLine(colour, plot.L, y, plot.R, y);
  };
  const auto down = [&](const IColor& colour, double position) {
    const float x = mView.ToX(position);
    if (x >= plot.L && x <= plot.R) g.DrawDottedLine(colour, x, plot.T, x, plot.B);
  };
  if (mSnap) {
    const IColor grid{25, 80, 140, 255};
    for (int i = 0; i <= 32; ++i) down(grid, i / 32.0);
    for (int i = -8; i <= 8; ++i) across(grid, i / 8.0);
  }
  for (int i = 0; i <= 4; ++i) down(kWhite.WithAlpha(50), i / 4.0);
  across(kWhite.WithAlpha(100), 0);
}

void CustomWaveEditor::DrawWave(IGraphics& g) const {
  const float left = std::max(mView.plot.L, mView.ToX(0));
  const float right = std::min(mView.plot.R, mView.ToX(1));
  g.PathMoveTo(left, mView.ToY(ValueOf(std::clamp(mView.PositionAt(left), 0.0, 1.0))));
  for (float x = left + 1; x < right; ++x) {
    g.PathLineTo(x, mView.ToY(ValueOf(mView.PositionAt(x))));
  }
  g.PathLineTo(right, mView.ToY(ValueOf(std::clamp(mView.PositionAt(right), 0.0, 1.0))));
  g.PathStroke(kWaveColour, 2.5f, {.join = LineJoin::Round});

  if (mDrag != Drag::kLine) return;
  const float x = mView.ToX(mLineEnd.x), y = mView.ToY(mLineEnd.y);
  g.DrawLine(kWhite, mView.ToX(mLineStart.x), mView.ToY(mLineStart.y), x, y, 1.5f);
  g.FillCircle(kWhite, x, y, 5);
}

void CustomWaveEditor::DrawCurveHandles(IGraphics& g) const {
  const ShapePoints& points = Points();
  for (int i = 0; i + 1 < int(points.size()); ++i) {
    if (!HasCurveHandle(i)) continue;
    const ShapePoint& point = points[size_t(i)];
    const bool lit =
        (mHovered.part == kCurve && mHovered.index == i) || (mDrag == Drag::kCurve && mIndex == i);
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
    std::snprintf(text, sizeof text, "%s:%.2f", point.sCurve ? "S" : "A", point.curve);
    const IRECT box{x - 28, y - half - 20, x + 28, y - half - 4};
    g.FillRoundRect(Grey(20, 200), box, 3);
    g.DrawText(Bold(12, IColor::Opaque(255, 230, 120)), text, box);
  }
}

// Close together, as the pencil leaves them, they get smaller, so that the wave stays in sight.
void CustomWaveEditor::DrawPoints(IGraphics& g) const {
  const ShapePoints& points = Points();
  const auto distance = [&](size_t i) {  // to the next point, on the screen
    if (i + 1 >= points.size()) return 1000.0f;
    return std::hypot(mView.ToX(points[i + 1].x) - mView.ToX(points[i].x),
                      mView.ToY(points[i + 1].y) - mView.ToY(points[i].y));
  };
  for (size_t i = 0; i < points.size(); ++i) {
    const ShapePoint& point = points[i];
    const float x = mView.ToX(point.x), y = mView.ToY(point.y);
    if (!mView.plot.Contains(x, y)) continue;  // those at the edge are drawn whole
    const bool hovered = mHovered.part == kPoint && mHovered.index == int(i);
    const bool held = mDrag == Drag::kPoint && mIndex == int(i);
    const float room = std::min(distance(i), i > 0 ? distance(i - 1) : 1000.0f);
    const float radius = hovered || held ? 13 : std::clamp(0.2f * room, 2.5f, 13.0f);
    if (hovered && !held) g.FillCircle({180, 255, 255, 100}, x, y, 18);
    g.FillCircle(held ? IColor::Opaque(255, 255, 0) : kWhite, x, y, radius);
    if (held) {
      g.DrawCircle(IColor::Opaque(255, 80, 0), x, y, 16, 2.5f);
    } else {
      g.DrawCircle(Grey(50, 180), x, y, radius, std::min(1.5f, 0.3f * radius));
    }
    if (std::fabs(point.curve) <= 0.05) continue;
    const float length = float(point.curve * 8 * mView.zoomY);
    g.DrawLine({200, 255, 140, 0}, x, y, x, y - length, 2.5f);
  }
}

}  // namespace zarvine
