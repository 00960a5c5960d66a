#include "ui/kit/EnvelopeDrawing.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "ui/kit/BlockButtons.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

namespace {

struct Point {
  float x, y;
};

// From 1 to 0 along t, quickly at first.
float Fall(float t) {
  const float end = std::exp(-4.0f);
  return (std::exp(-4 * t) - end) / (1 - end);
}

int Pieces(float width, float piece, int least, int most) {
  return std::clamp(int(width / piece), least, most);
}

void DrawHandle(IGraphics& g, const IColor& colour, Point at, bool lit, float s) {
  if (!lit) return g.FillCircle(colour, at.x, at.y, 2 * s);
  g.FillCircle(kWhite, at.x, at.y, 3.5f * s);
  g.DrawCircle(colour, at.x, at.y, 5.5f * s, 1.2f * s);
}

void FillDown(IGraphics& g, const IColor& colour, const std::vector<Point>& points, size_t from,
              size_t to, float bottom) {
  g.PathMoveTo(points[from].x, bottom);
  for (size_t i = from; i <= to; ++i) g.PathLineTo(points[i].x, points[i].y);
  g.PathLineTo(points[to].x, bottom);
  g.PathClose();
  g.PathFill(colour);
}

}  // namespace

std::string FormatEnvelopeLabel(DrawnStage stage, double value) {
  if (stage == DrawnStage::kNone) return "";
  char text[32];
  const char letter = "ADSR"[int(stage) - 1];
  if (stage == DrawnStage::kSustain) {
    std::snprintf(text, sizeof text, "S: %.0f%%", value);
  } else if (value < 1000) {
    std::snprintf(text, sizeof text, "%c: %.1f ms", letter, value);
  } else {
    std::snprintf(text, sizeof text, "%c: %.2f s", letter, value / 1000);
  }
  return text;
}

void EnvelopePicture::Draw(IGraphics& g, const IRECT& r) const {
  const float s = DisplayScale(r);
  g.PathClipRegion(r);
  g.FillRect(IColor::Opaque(12, 12, 18), r);
  g.DrawRect(IColor::Opaque(60, 60, 80), r);
  const IRECT header{r.L + 6 * s, r.T + 2 * s, r.R - 6 * s, r.T + 16 * s};
  IText text = Bold(11 * s, colour, Align::Left);
  if (!title.empty()) g.DrawText(text, title, header);
  text.colour = IColor::Opaque(235, 235, 240);
  text.align = Align::Right;
  if (!label.empty()) g.DrawText(text, label, header);

  const IRECT plot{r.L + 8 * s, r.T + 18 * s, r.R - 8 * s, r.B - 7 * s};
  const float width = plot.Width(), height = plot.Height();
  if (width < 10 || height < 10) return g.PathClipRegion();
  const auto level = [&](int alpha, float y) {
    g.DrawLine(kWhite.WithAlpha(alpha), plot.L, y, plot.R, y);
  };
  level(35, plot.B);
  level(20, plot.T);
  level(15, plot.CentreY());

  // Long times get more room, but short ones stay visible.
  const float plateau = std::clamp(0.16f * width, 14 * s, 28 * s);
  const float span = std::max(10 * s, width - plateau), room = span - 9 * s;
  const auto weight = [](double ms, double least) {
    return float(std::pow(std::max(ms, least), 0.45));
  };
  const float a = weight(attack, 0.001), d = weight(decay, 0.1), rel = weight(release, 0.1);
  const auto share = [&](float part) {
    return room > 0 ? room * part / std::max(a + d + rel, 1e-9f) + 3 * s : span / 3;
  };
  const float held = float(std::clamp(sustain, 0.0, 1.0)), heldY = plot.B - height * held;
  const float x1 = plot.L + share(a), x2 = x1 + share(d), x3 = x2 + plateau;
  for (const float x : {x1, x2, x3}) g.DrawLine(kWhite.WithAlpha(18), x, plot.T, x, plot.B);

  std::vector<Point> points;
  const int rise = Pieces(share(a), 4, 2, 12), fall = Pieces(share(d), 3, 3, 16),
            end = Pieces(share(rel), 3, 3, 16);
  for (int i = 0; i <= rise; ++i) {
    const float t = float(i) / float(rise);
    points.push_back({plot.L + share(a) * t, plot.B - height * t});
  }
  const size_t top = points.size() - 1;
  for (int i = 1; i <= fall; ++i) {
    const float t = float(i) / float(fall);
    points.push_back({x1 + share(d) * t, plot.B - height * (held + (1 - held) * Fall(t))});
  }
  const size_t plateauStart = points.size() - 1;
  points.push_back({x3, heldY});
  const size_t plateauEnd = points.size() - 1;
  for (int i = 1; i <= end; ++i) {
    const float t = float(i) / float(end);
    points.push_back({x3 + (plot.R - x3) * t, plot.B - height * held * Fall(t)});
  }

  FillDown(g, colour.WithAlpha(38), points, 0, points.size() - 1, plot.B);
  const IColor light = kWhite.WithAlpha(35);
  if (lit == DrawnStage::kAttack) FillDown(g, light, points, 0, top, plot.B);
  if (lit == DrawnStage::kDecay) FillDown(g, light, points, top, plateauStart, plot.B);
  if (lit == DrawnStage::kSustain) FillDown(g, light, points, plateauStart, plateauEnd, plot.B);
  if (lit == DrawnStage::kRelease) {
    FillDown(g, light, points, plateauEnd, points.size() - 1, plot.B);
  }
  g.PathMoveTo(points[0].x, points[0].y);
  for (const Point& point : points) g.PathLineTo(point.x, point.y);
  g.PathStroke(colour, 2 * s, {LineCap::Round, LineJoin::Round});

  const bool isSustain = lit == DrawnStage::kSustain, isRelease = lit == DrawnStage::kRelease;
  if (isSustain) g.DrawLine(kWhite, x2, heldY, x3, heldY, 2.5f * s);
  DrawHandle(g, colour, {x1, plot.T}, lit == DrawnStage::kAttack, s);
  DrawHandle(g, colour, {x2, heldY}, lit == DrawnStage::kDecay || isSustain, s);
  DrawHandle(g, colour, {x3, heldY}, isSustain || isRelease, s);
  DrawHandle(g, colour, {plot.R, plot.B}, isRelease, s);
  g.PathClipRegion();
}

}  // namespace zarvine
