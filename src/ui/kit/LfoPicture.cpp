/*
 * Samples the course of an LFO into points and strokes them as one path. Trace cuts each cycle it
 * covers at the corners of the shape, samples every stretch on its own through ValueAt and scales
 * time to 0..1, so that bends and jumps aren't cut short by a sample falling beside them. Draw
 * then maps the points into its rectangle.
 */
#include "ui/kit/LfoPicture.h"

#include <algorithm>
#include <cmath>

#include "dsp/LfoShapes.h"
#include "ui/kit/BlockButtons.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

double LfoPicture::CyclesFor(double rate) {
  constexpr double kSeconds = 0.75;
  // A rate of 4 shows 3 cycles; rates up to 1 show 0.75.
  return std::clamp(rate * kSeconds, 0.75, 16.0);
}

double LfoPicture::ValueAt(int cycle, double x) const {
  if (shape == kLfoCustom && drawn) return drawn->Lookup(x);
  return LfoShapeValue(shape, cycle, x);
}

std::vector<double> LfoPicture::Corners() const {
  std::vector<double> corners = {0};
  // The shape is checked before it indexes the table, since other numbers are allowed and have no
  // corner.
  const double corner = IsLfoShape(shape) ? kLfoShapeRows[shape].corner : 0;
  if (corner > 0) corners.push_back(corner);
  if (shape == kLfoCustom && drawn) {
    for (const ShapePoint& point : drawn->points) {
      // Keeps the corners strictly rising: points at 0, at 1 or at a repeated place would only
      // make empty stretches.
      if (point.x > corners.back() && point.x < 1) corners.push_back(point.x);
    }
  }
  corners.push_back(1);
  return corners;
}

std::vector<LfoPicture::Point> LfoPicture::Trace(int columns) const {
  constexpr double kBeside = 1e-9;  // either side of a jump
  const double sign = mirror && LfoShapeMirrorsBySign(shape) ? -1 : 1, end = phase + cycles;
  const std::vector<double> corners = Corners();
  std::vector<Point> points;
  // With phase 0.25 and 1.5 cycles the end is 1.75: cycle 0 supplies 0.25..1 and cycle 1 supplies
  // 0..0.75.
  for (int cycle = int(std::floor(phase)); cycle < end; ++cycle) {
    for (size_t i = 1; i < corners.size(); ++i) {
      const double from = std::max(phase, cycle + corners[i - 1]);
      const double to = std::min(end, cycle + corners[i]);
      if (to <= from) continue;
      const int pieces = std::max(1, int(std::ceil((to - from) / cycles * columns)));
      for (int piece = 0; piece <= pieces; ++piece) {
        const double at = from + (to - from) * piece / pieces;
        // Sampling just inside the stretch yields the value before a jump and the one after it at
        // the same place in the picture, which makes the edge upright.
        const double x = std::clamp(at - cycle, corners[i - 1] + kBeside, corners[i] - kBeside);
        points.push_back({(at - phase) / cycles, sign * ValueAt(cycle + randomCounter, x)});
      }
    }
  }
  return points;
}

void LfoPicture::Draw(IGraphics& g, const IRECT& r) const {
  g.FillRect(IColor::Opaque(20, 20, 30), r);
  g.DrawRect(kValueFrameColour, r);
  const float reach = 0.4f * r.Height();
  bool begun = false;
  for (const Point& point : Trace(std::max(2, int(r.Width())))) {
    const float x = r.L + r.Width() * float(point.x), y = r.CentreY() - reach * float(point.y);
    begun ? g.PathLineTo(x, y) : g.PathMoveTo(x, y);
    begun = true;
  }
  // Keeps the thick line within the frame. The call without a rectangle lifts the clip again, or
  // later drawing would be cut as well.
  g.PathClipRegion(r);
  g.PathStroke(IColor::Opaque(153, 102, 204), 2.5f * DisplayScale(r), {.join = LineJoin::Round});
  g.PathClipRegion();
}

}  // namespace zarvine
