#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace iplug::igraphics {

// Whole pixels; right and bottom are exclusive. Anything without area counts as empty.
struct PixelRect {
  int left = 0, top = 0, right = 0, bottom = 0;

  int Width() const { return right - left; }
  int Height() const { return bottom - top; }
  int64_t Area() const { return IsEmpty() ? 0 : int64_t(Width()) * Height(); }
  bool IsEmpty() const { return right <= left || bottom <= top; }
  bool Intersects(const PixelRect& r) const {
    return left < r.right && r.left < right && top < r.bottom && r.top < bottom;
  }
  bool Contains(const PixelRect& r) const {
    return r.left >= left && r.right <= right && r.top >= top && r.bottom <= bottom;
  }
  PixelRect Intersect(const PixelRect& r) const {
    return {std::max(left, r.left), std::max(top, r.top), std::min(right, r.right),
            std::min(bottom, r.bottom)};
  }
  PixelRect Union(const PixelRect& r) const {
    if (r.IsEmpty()) return *this;
    if (IsEmpty()) return r;
    return {std::min(left, r.left), std::min(top, r.top), std::max(right, r.right),
            std::max(bottom, r.bottom)};
  }
  PixelRect Move(int dx, int dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }
  bool operator==(const PixelRect&) const = default;
};

struct PixelPoint {
  float x = 0, y = 0;
};

// From the places of one picture to those of another: stretched and moved, never turned.
struct Placement {
  float scaleX = 1, scaleY = 1, x = 0, y = 0;

  PixelPoint Map(float fromX, float fromY) const {
    return {scaleX * fromX + x, scaleY * fromY + y};
  }
  Placement After(const Placement& first) const {
    return {scaleX * first.scaleX, scaleY * first.scaleY, scaleX * first.x + x,
            scaleY * first.y + y};
  }
  Placement Inverse() const {
    const float area = scaleX * scaleY;
    if (area == 0) return {0, 0, 0, 0};
    const float k = 1 / area;
    return {scaleY * k, scaleX * k, -scaleY * x * k, -scaleX * y * k};
  }
  float Size() const { return std::sqrt(std::fabs(scaleX * scaleY)); }  // of a length of 1
  bool KeepsShape() const { return scaleX == scaleY && scaleX > 0; }
};

// A picture in memory that somebody else owns: premultiplied ARGB words, rows `stride` words apart.
struct PixelView {
  uint32_t* pixels = nullptr;
  int width = 0, height = 0, stride = 0;
};

// Places are rounded to a part of a pixel that nobody sees: equal shapes then have equal numbers
// wherever they stand, and edges that mean a whole pixel lie on it.
inline float Snap(float v) { return float(std::lrint(v * 64)) / 64; }

// Whole pixels of a place, defined however wild the number is.
inline int FloorPixel(float v) {
  v = v >= -1e6f ? std::min(v, 1e6f) : -1e6f;
  const int whole = int(v);
  return float(whole) > v ? whole - 1 : whole;
}
inline int CeilPixel(float v) { return -FloorPixel(-v); }
inline int NearestPixel(float v) { return FloorPixel(v + 0.5f); }

}  // namespace iplug::igraphics
