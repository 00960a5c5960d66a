/*
 * Works out for each pixel it visits which part of it a shape covers, from 0 to 1, and stores that
 * as a byte in the mask. Pixel x spans x to x + 1, so distances are taken from its centre at x +
 * 0.5. Sharp edges fade over about one pixel, soft ones over the blur width. Rectangles write
 * every pixel, while arcs and strokes touch only pixels near their line and leave the rest as they
 * were, so the mask has to arrive zeroed.
 */
#include "framework/graphics/ShapeMasks.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace iplug::igraphics {

namespace {

float Unit(float v) { return std::clamp(v, 0.0f, 1.0f); }
// Adding 0.5 rounds to the nearest byte instead of down: a coverage of 0.5 becomes 128.
uint8_t ToByte(float coverage) { return uint8_t(Unit(coverage) * 255 + 0.5f); }

// Part of the pixel that begins at `pixel` inside low..high.
float Overlap(float pixel, float low, float high) {
  // Without an overlap the difference is negative and becomes 0. Pixel 3 against 3.25..10 gives 4
  // - 3.25 = 0.75.
  return Unit(std::min(high, pixel + 1) - std::max(low, pixel));
}

// Part of a pixel at distance d from a line's middle that the line covers.
float LineCoverage(float d, float half) {
  // A line thinner than a pixel never covers it fully: half = 0.25 at d = 0 gives 0.5.
  return std::max(std::min(half, d + 0.5f) - std::max(-half, d - 0.5f), 0.0f);
}

// A positive grow moves all four edges outwards, a negative one inwards. If the edges pass each
// other, the overlap is 0.
float RoundRectCoverage(float x, float y, const RoundRectShape& s, float radius, float grow) {
  const float left = s.left - grow, right = s.right + grow;
  const float top = s.top - grow, bottom = s.bottom + grow;
  const float covered = Overlap(x, left, right) * Overlap(y, top, bottom);
  if (covered == 0 || radius <= 0) return covered;
  // Beyond the corner's centre in both directions the distance to it decides.
  const float dx = std::max({left + radius - x - 0.5f, x + 0.5f - right + radius, 0.0f});
  const float dy = std::max({top + radius - y - 0.5f, y + 0.5f - bottom + radius, 0.0f});
  // Next to a straight edge the overlap of the two boxes is already exact.
  if (dx == 0 || dy == 0) return covered;
  // The arc fades from half a pixel inside the radius to half a pixel outside it. The smaller
  // value wins, so the straight edges still cut their pixels.
  return std::min(covered, Unit(radius + 0.5f - std::sqrt(dx * dx + dy * dy)));
}

float SoftCoverage(float x, float y, const RoundRectShape& s) {
  const float halfWidth = (s.right - s.left) / 2, halfHeight = (s.bottom - s.top) / 2;
  // Sharp corners would show as creases in the soft edge.
  const float radius = std::min({std::max(s.radius, s.blur / 2), halfWidth, halfHeight});
  // Measured from the corner's centre; negative between the two centres, so that deep inside, the
  // distance below comes out negative.
  const float dx = std::fabs(x + 0.5f - s.left - halfWidth) - halfWidth + radius;
  const float dy = std::fabs(y + 0.5f - s.top - halfHeight) - halfHeight + radius;
  const float outside = std::hypot(std::max(dx, 0.0f), std::max(dy, 0.0f));
  const float distance = outside + std::min(std::max(dx, dy), 0.0f) - radius;
  // The fade is centred on the outline and needs a blur above 0. With blur 8, a distance of 2
  // gives t = 0.25 and a coverage of about 0.16.
  const float t = Unit(0.5f - distance / s.blur);
  return t * t * (3 - 2 * t);
}

}  // namespace

void CoverRoundRect(Mask& mask, const RoundRectShape& shape) {
  const float half = shape.thickness / 2;
  // The outline straddles the edge: radius 5 and thickness 2 give 6 outside and 4 inside. A sharp
  // corner stays sharp.
  const float outer = shape.radius > 0 ? shape.radius + half : 0;
  const float inner = std::max(shape.radius - half, 0.0f);
  for (int y = 0; y < mask.height; ++y) {
    uint8_t* row = mask.Row(y);
    for (int x = 0; x < mask.width; ++x) {
      const float px = float(x), py = float(y);
      float covered = shape.blur > 0 ? SoftCoverage(px, py, shape)
                                     : RoundRectCoverage(px, py, shape, outer, half);
      // Taking the shrunken inside away leaves the outline. If the thickness exceeds the width or
      // height, nothing is taken away.
      if (half > 0) covered -= RoundRectCoverage(px, py, shape, inner, -half);
      row[x] = ToByte(covered);
    }
  }
}

void CoverArc(Mask& mask, const ArcShape& shape) {
  const float half = shape.thickness / 2, reach = half + 0.5f;
  const float outer = shape.radius + reach, inner = std::max(shape.radius - reach, 0.0f);
  constexpr float kRadians = std::numbers::pi_v<float> / 180;
  // Distances of a pixel to the two end lines, positive on the arc's side.
  const float fromX = std::cos(shape.from * kRadians), fromY = std::sin(shape.from * kRadians);
  const float toX = -std::cos(shape.to * kRadians), toY = -std::sin(shape.to * kRadians);
  // A full circle has no ends; its end lines would cut a seam into it.
  const bool whole = shape.to - shape.from >= 360;
  const bool wide = shape.to - shape.from > 180;  // then the gap is the smaller part

  for (int y = 0; y < mask.height; ++y) {
    const float dy = float(y) + 0.5f - shape.y;
    // Squared half chords of both circles in this row. Radius 10 and thickness 2 at dy = 0 give
    // runs of 8.5 to 11.5 on either side of the centre; at dy = 9 only the outer circle is met.
    const float outerSquare = outer * outer - dy * dy, innerSquare = inner * inner - dy * dy;
    if (outerSquare <= 0) continue;
    uint8_t* row = mask.Row(y);
    const auto cover = [&](float low, float high) {
      const int first = std::max(int(std::floor(low - 0.5f)), 0);
      const int last = std::min(int(std::ceil(high - 0.5f)), mask.width - 1);
      for (int x = first; x <= last; ++x) {
        const float dx = float(x) + 0.5f - shape.x;
        float covered = LineCoverage(std::fabs(std::sqrt(dx * dx + dy * dy) - shape.radius), half);
        if (!whole) {
          const float a = dx * fromX + dy * fromY, b = dx * toX + dy * toY;
          // Up to 180 degrees a pixel must lie on the arc's side of both lines, beyond that
          // outside the gap. Each line gives at most 0.5, so a = 0.25 with b = 3 makes 0.75.
          covered *= wide ? 1 - Unit(std::min(0.5f, -a) + std::min(0.5f, -b))
                          : Unit(std::min(0.5f, a) + std::min(0.5f, b));
        }
        row[x] = ToByte(covered);
      }
    };
    const float reachOut = std::sqrt(outerSquare);
    const float reachIn = innerSquare > 0 ? std::sqrt(innerSquare) : 0;
    if (reachIn > 2) {  // only the pixels near the ring
      cover(shape.x - reachOut, shape.x - reachIn);
      cover(shape.x + reachIn, shape.x + reachOut);
    } else {
      // A narrow hole isn't worth two runs; its pixels simply come out as 0.
      cover(shape.x - reachOut, shape.x + reachOut);
    }
  }
}

namespace {

// One straight piece. At a round end the distance to the end point counts, a butt end is cut off.
void CoverSegment(Mask& mask, PixelPoint from, PixelPoint to, float half, bool buttFrom,
                  bool buttTo) {
  const float dx = to.x - from.x, dy = to.y - from.y, length = std::sqrt(dx * dx + dy * dy);
  // A butt line without length has no area; a round one goes on and becomes a dot, with any
  // direction.
  if (length == 0 && (buttFrom || buttTo)) return;
  const float ux = length > 0 ? dx / length : 1, uy = length > 0 ? dy / length : 0;
  // The cap keeps thin lines pale: thickness 0.4 has reach 0.7, but covers at most 0.4.
  const float reach = half + 0.5f, most = std::min(2 * half, 1.0f);
  const float low = std::min(from.x, to.x) - reach, high = std::max(from.x, to.x) + reach;
  const int top = std::max(int(std::floor(std::min(from.y, to.y) - reach)), 0);
  const int bottom = std::min(int(std::ceil(std::max(from.y, to.y) + reach)), mask.height);
  // Half the width of the line along a row.
  const float spread = std::fabs(uy) > 1e-3f ? reach / std::fabs(uy) : 1e9f;
  for (int y = top; y < bottom; ++y) {
    const float py = float(y) + 0.5f - from.y;
    // Where the line's middle crosses this row. Nearly level lines skip the division and use the
    // whole low..high range.
    const float middle = spread < 1e9f ? from.x + py * ux / uy : from.x;
    const int first = std::max(int(std::max(low, middle - spread)), 0);
    const int last = std::min(int(std::min(high, middle + spread)) + 1, mask.width);
    uint8_t* row = mask.Row(y);
    for (int x = first; x < last; ++x) {
      const float px = float(x) + 0.5f - from.x;
      const float along = px * ux + py * uy, across = std::fabs(px * uy - py * ux);
      float distance = across, ends = 1;
      if (along < 0.5f) {
        if (buttFrom)
          ends = Unit(along + 0.5f);
        else if (along < 0)
          distance = std::sqrt(across * across + along * along);
      }
      // Both butt ends may cut the same pixel: length 0.4 with along = 0.2 gives 0.7 at the start
      // and 0.4 after the end.
      if (const float past = along - length; past > -0.5f) {
        if (buttTo)
          ends = Unit(ends - past - 0.5f);
        else if (past > 0)
          distance = std::sqrt(across * across + past * past);
      }
      const float covered = std::clamp(reach - distance, 0.0f, most) * ends;
      // Neighbouring pieces overlap at their joint; the larger value keeps it from being counted
      // twice.
      row[x] = std::max(row[x], uint8_t(covered * 255 + 0.5f));
    }
  }
}

}  // namespace

void CoverStroke(Mask& mask, std::span<const Contour> contours, const PixelPoint* points,
                 float thickness, bool roundCaps) {
  const float half = thickness / 2;
  for (const Contour& contour : contours) {
    const PixelPoint* p = points + contour.first;
    const uint32_t count = contour.count;
    const bool butt = !roundCaps && !contour.closed;
    // Only the outer ends of an open contour are butt. Writing i + 1 < count also keeps an empty
    // contour from wrapping the unsigned count.
    for (uint32_t i = 0; i + 1 < count; ++i)
      CoverSegment(mask, p[i], p[i + 1], half, butt && i == 0, butt && i + 2 == count);
    if (contour.closed && count > 1) CoverSegment(mask, p[count - 1], p[0], half, false, false);
    if (count == 1 && roundCaps) CoverSegment(mask, p[0], p[0], half, false, false);
  }
}

}  // namespace iplug::igraphics
