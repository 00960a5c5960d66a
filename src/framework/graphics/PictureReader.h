#pragma once

#include <cstdint>

#include "framework/graphics/Images.h"

namespace iplug::igraphics {

constexpr int kPixelsAtOnce = 256;  // that are read in one go, at most

// How a picture lies in the window.
struct PlacedPicture {
  const PixelImage* picture;
  const Placement& toPicture;  // pixel of the window -> pixel of the original
  bool repeatX;
  float shrinkX, shrinkY;  // size of `picture` against the original's
};

// The colours of a part of a row of the window, smoothed between the picture's pixels.
void ReadPicture(const PlacedPicture& placed, int x, int y, int count, uint32_t* colours);

}  // namespace iplug::igraphics
