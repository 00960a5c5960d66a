/*
 * Draws an envelope as a filled curve with a handle at each corner and a header above. Draw
 * divides the rectangle and passes the plot to DrawPlot, which gets the curve from CurveOf. That
 * returns the points together with the index where each stage begins, so that the fill of the lit
 * stage follows exactly the stroked line. The scale of the rectangle goes along as `s` and sizes
 * lines, handles and margins.
 */
#include "ui/kit/EnvelopeDrawing.h"

#include <algorithm>
#include <array>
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
  // e^-4 is still 0.018, so it is subtracted and the rest stretched to reach exactly 0 at t = 1.
  // Halfway the curve is already down to about 0.12.
  const float end = std::exp(-4.0f);
  return (std::exp(-4 * t) - end) / (1 - end);
}

int Pieces(float width, float piece, int least, int most) {
  // A stage 30 wide with pieces of 4 gets 7 of them, as the fraction is cut off; the limits keep
  // short stages curved and long ones cheap.
  return std::clamp(int(width / piece), least, most);
}

void DrawHandle(IGraphics& g, const IColor& colour, Point at, bool lit, float s) {
  // Unlit handles are small dots in the envelope's colour; lit ones are a white disc with a ring
  // around it.
  if (!lit) return g.FillCircle(colour, at.x, at.y, 2 * s);
  g.FillCircle(kWhite, at.x, at.y, 3.5f * s);
  g.DrawCircle(colour, at.x, at.y, 5.5f * s, 1.2f * s);
}

void FillDown(IGraphics& g, const IColor& colour, const std::vector<Point>& points, size_t from,
              size_t to, float bottom) {
  // Goes up from the bottom edge, along the points and down again. Both indices are included, so
  // neighbouring stages meet at the point they share.
  g.PathMoveTo(points[from].x, bottom);
  for (size_t i = from; i <= to; ++i) g.PathLineTo(points[i].x, points[i].y);
  g.PathLineTo(points[to].x, bottom);
  g.PathClose();
  g.PathFill(colour);
}

// Stage i runs from begins[i] to begins[i + 1], which is why four stages need five entries.
struct Curve {
  std::array<float, 3> ends;  // x where attack, decay and sustain end
  std::vector<Point> points;
  std::array<size_t, 5> begins;  // the first point of each stage, then the last of all
};

Curve CurveOf(const EnvelopePicture& envelope, const IRECT& plot, float s) {
  const float width = plot.Width(), height = plot.Height();
  // Long times get more room, but short ones stay visible.
  const float plateau = std::clamp(0.16f * width, 14 * s, 28 * s);
  // The 9 * s held back here are given out again in `share`, 3 * s to each of the three timed
  // stages.
  const float span = std::max(10 * s, width - plateau), room = span - 9 * s;
  const auto weight = [](double ms, double least) {
    // The power flattens the differences: a time 100 times as long weighs only about 8 times as
    // much. The least values keep a time of zero from having no weight.
    return float(std::pow(std::max(ms, least), 0.45));
  };
  const float attack = weight(envelope.attack, 0.001), decay = weight(envelope.decay, 0.1),
              release = weight(envelope.release, 0.1);
  const auto share = [&](float part) {
    // The three shares add up to `span`, so with the plateau they fill the plot unless it is too
    // narrow for the least sizes.
    return room > 0 ? room * part / std::max(attack + decay + release, 1e-9f) + 3 * s : span / 3;
  };
  const float attackEnd = plot.L + share(attack), decayEnd = attackEnd + share(decay),
              sustainEnd = decayEnd + plateau;
  const float held = float(std::clamp(envelope.sustain, 0.0, 1.0));

  Curve curve{{attackEnd, decayEnd, sustainEnd}, {{plot.L, plot.B}}, {}};
  const auto add = [&](float from, float way, int pieces, auto&& heightAt) {
    // Starts at 1, as the last point of the stage before is also the first of this one. The index
    // returned is therefore where the next stage begins.
    for (int i = 1; i <= pieces; ++i) {
      const float t = float(i) / float(pieces);
      curve.points.push_back({from + way * t, plot.B - heightAt(t)});
    }
    return curve.points.size() - 1;
  };
  curve.begins[1] = add(plot.L, share(attack), Pieces(share(attack), 4, 2, 12),
                        [&](float t) { return height * t; });
  curve.begins[2] = add(attackEnd, share(decay), Pieces(share(decay), 3, 3, 16),
                        [&](float t) { return height * (held + (1 - held) * Fall(t)); });
  // One point is enough for the plateau: the line from the end of the decay to it is level.
  curve.begins[3] = add(sustainEnd, 0, 1, [&](float) { return height * held; });
  // Takes what is left up to the right edge instead of its share, so the curve ends exactly in the
  // corner, where the last handle is.
  curve.begins[4] = add(sustainEnd, plot.R - sustainEnd, Pieces(share(release), 3, 3, 16),
                        [&](float t) { return height * held * Fall(t); });
  return curve;
}

void DrawPlot(IGraphics& g, const EnvelopePicture& envelope, const IRECT& plot, float s) {
  const IColor& colour = envelope.colour;
  const DrawnStage lit = envelope.lit;
  const auto level = [&](int alpha, float y) {
    g.DrawLine(kWhite.WithAlpha(alpha), plot.L, y, plot.R, y);
  };
  level(35, plot.B);
  level(20, plot.T);
  level(15, plot.CentreY());

  const auto [ends, points, begins] = CurveOf(envelope, plot, s);
  for (const float x : ends) g.DrawLine(kWhite.WithAlpha(18), x, plot.T, x, plot.B);
  FillDown(g, colour.WithAlpha(38), points, 0, points.size() - 1, plot.B);
  if (lit != DrawnStage::kNone) {
    // kNone is 0, so kAttack becomes stage 0 and kRelease stage 3, whose end is begins[4].
    const size_t stage = size_t(lit) - 1;
    FillDown(g, kWhite.WithAlpha(35), points, begins[stage], begins[stage + 1], plot.B);
  }
  g.PathMoveTo(points[0].x, points[0].y);
  for (const Point& point : points) g.PathLineTo(point.x, point.y);
  g.PathStroke(colour, 2 * s, {LineCap::Round, LineJoin::Round});

  const bool isSustain = lit == DrawnStage::kSustain, isRelease = lit == DrawnStage::kRelease;
  // The last point of the plateau, so the handles sit at the height the curve really has there.
  const float held = points[begins[3]].y;
  if (isSustain) g.DrawLine(kWhite, ends[1], held, ends[2], held, 2.5f * s);
  DrawHandle(g, colour, {ends[0], plot.T}, lit == DrawnStage::kAttack, s);
  // The sustain stage lights the handles at both ends of its plateau, so each of these answers to
  // two stages.
  DrawHandle(g, colour, {ends[1], held}, lit == DrawnStage::kDecay || isSustain, s);
  DrawHandle(g, colour, {ends[2], held}, isSustain || isRelease, s);
  DrawHandle(g, colour, {plot.R, plot.B}, isRelease, s);
}

}  // namespace

std::string FormatEnvelopeLabel(DrawnStage stage, double value) {
  if (stage == DrawnStage::kNone) return "";
  char text[32];
  const char letter = "ADSR"[int(stage) - 1];
  // Expects 70 for 70%, while EnvelopePicture holds sustain as 0..1, so the two need converting.
  // Times of 1000 ms and more are shown in seconds: 1500 gives "1.50 s".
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
  if (!title.empty()) g.DrawText(Bold(11 * s, colour, Align::Left), title, header);
  if (!label.empty()) {
    g.DrawText(Bold(11 * s, IColor::Opaque(235, 235, 240), Align::Right), label, header);
  }
  const IRECT plot{r.L + 8 * s, r.T + 18 * s, r.R - 8 * s, r.B - 7 * s};
  // In a very small rectangle only the frame and the header are drawn.
  if (plot.Width() >= 10 && plot.Height() >= 10) DrawPlot(g, *this, plot, s);
  g.PathClipRegion();
}

}  // namespace zarvine
