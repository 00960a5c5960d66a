#pragma once

#include "media/TileGrid.h"
#include "media/VideoMedia.h"

namespace zarvine {

struct LiveColour {
  uint8_t red, green, blue;
};

// All of these leave what lies outside the rectangle, and the picture's alpha, as they are.

// The middle of the frame, as large as it takes to fill the rectangle.
void BlitCover(ZarvineVideoMedia::Frame& picture, const TileRect& rect,
               const ZarvineVideoMedia::Frame& frame);

struct Line {
  float x0, y0, x1, y1;  // in pixels of the picture
};
void DrawLine(ZarvineVideoMedia::Frame& picture, const TileRect& clip, const Line& line,
              float halfWidth, LiveColour colour);

}  // namespace zarvine
