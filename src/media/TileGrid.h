#pragma once

namespace zarvine {

// In pixels; right and bottom lie outside.
struct TileRect {
  int left = 0, top = 0, right = 0, bottom = 0;

  int Width() const { return right - left; }
  int Height() const { return bottom - top; }
  bool operator==(const TileRect&) const = default;
};

// The place of one of `count` tiles that fill a picture. The last row is shared by those it has.
TileRect ComputeTileRect(int index, int count, int width, int height);

}  // namespace zarvine
