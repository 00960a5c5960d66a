#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "framework/graphics/CommandList.h"

namespace iplug::igraphics {

// How much of each pixel a shape covers, 0..255. Of long straight middles only one column or row
// is kept, which stands for as many as the shape needs.
struct Mask {
  int width = 0, height = 0, stride = 0;
  int left = 0, top = 0;                // glyphs: corner, counted from the glyph's origin
  int middleColumn = 0, middleRow = 0;  // 0 = nothing is stretched
  std::vector<uint8_t> coverage;

  static int StrideOf(int width) { return (width + 3) & ~3; }  // the 2D library wants whole words
  static size_t Bytes(int width, int height) { return size_t(StrideOf(width)) * size_t(height); }

  void Resize(int newWidth, int newHeight) {
    width = newWidth;
    height = newHeight;
    stride = StrideOf(newWidth);
    coverage.assign(Bytes(newWidth, newHeight), 0);
  }
  uint8_t* Row(int y) { return coverage.data() + ptrdiff_t(y) * stride; }
  const uint8_t* Row(int y) const { return coverage.data() + ptrdiff_t(y) * stride; }
};

// Shapes that are drawn by distance or overlap into an empty mask of their size. All lengths are
// pixels, counted from the mask's corner.

struct RoundRectShape {
  float left, top, right, bottom, radius;
  float thickness;  // of the outline; 0 = filled
  float blur;       // width of the soft edge; 0 = sharp
};
void CoverRoundRect(Mask& mask, const RoundRectShape& shape);

struct ArcShape {
  float x, y, radius, from, to, thickness;  // degrees, 0 = up, clockwise, from < to
};
void CoverArc(Mask& mask, const ArcShape& shape);

// Lines with round joins.
void CoverStroke(Mask& mask, std::span<const Contour> contours, const PixelPoint* points,
                 float thickness, bool roundCaps);

}  // namespace iplug::igraphics
