#include "media/PictureDrawing.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "dsp/HotLoops.h"

namespace zarvine {

using ZarvineVideoMedia::Frame;

namespace {

// Between which two pixels of the frame one of the tile lies.
struct Between {
  int first, second;  // offsets
  float share;        // of the second
};

std::vector<Between> Spread(int count, int pixels, double scale, int step) {
  const double offset = (pixels - count / scale) * 0.5;
  std::vector<Between> places(static_cast<size_t>(count));
  for (int i = 0; i < count; ++i) {
    const double at = std::clamp((i + 0.5) / scale + offset - 0.5, 0.0, pixels - 1.0);
    const int first = int(at);
    places[size_t(i)] = {first * step, std::min(first + 1, pixels - 1) * step, float(at - first)};
  }
  return places;
}

using Pixel = float __attribute__((vector_size(16)));
using Bytes = uint8_t __attribute__((vector_size(4)));

// A row between two of the frame.
ZARVINE_HOT void MixRows(const uint8_t* __restrict above, const uint8_t* __restrict below,
                         float share, float* __restrict mixed, size_t count) {
  for (size_t i = 0; i < count; ++i) {
    mixed[i] = float(above[i]) + share * float(below[i] - above[i]);
  }
}

ZARVINE_HOT void MixColumns(const float* mixed, const Between* columns, uint8_t* to, int count) {
  for (int i = 0; i < count; ++i, to += 4) {
    Pixel left, right;
    std::memcpy(&left, mixed + columns[i].first, sizeof left);
    std::memcpy(&right, mixed + columns[i].second, sizeof right);
    const Pixel pixel = left + columns[i].share * (right - left) + 0.5f;
    const Bytes bytes = __builtin_convertvector(pixel, Bytes);
    std::memcpy(to, &bytes, sizeof bytes);
  }
}

}  // namespace

void BlitCover(Frame& picture, const TileRect& rect, const Frame& frame) {
  if (rect.Width() < 1 || rect.Height() < 1 || !frame.IsValid()) return;
  const double scale =
      std::max(double(rect.Height()) / frame.height, double(rect.Width()) / frame.width);
  const std::vector<Between> columns = Spread(rect.Width(), frame.width, scale, 4);
  const std::vector<Between> rows = Spread(rect.Height(), frame.height, scale, frame.width * 4);
  std::vector<float> mixed(size_t(frame.width) * 4);
  for (int y = 0; y < rect.Height(); ++y) {
    const Between& row = rows[size_t(y)];
    MixRows(frame.pixels.data() + row.first, frame.pixels.data() + row.second, row.share,
            mixed.data(), mixed.size());
    MixColumns(mixed.data(), columns.data(),
               picture.pixels.data() +
                   (size_t(rect.top + y) * size_t(picture.width) + size_t(rect.left)) * 4,
               rect.Width());
  }
}

void DrawLine(Frame& picture, const TileRect& clip, const Line& line, float halfWidth,
              LiveColour colour) {
  const float reach = halfWidth + 0.5f;
  const float dx = line.x1 - line.x0, dy = line.y1 - line.y0;
  const float square = dx * dx + dy * dy;
  const float inverse = square > 0.000001f ? 1 / square : 0;
  const int left = std::max(clip.left, int(std::floor(std::min(line.x0, line.x1) - reach)));
  const int right = std::min(clip.right - 1, int(std::ceil(std::max(line.x0, line.x1) + reach)));
  const int top = std::max(clip.top, int(std::floor(std::min(line.y0, line.y1) - reach)));
  const int bottom = std::min(clip.bottom - 1, int(std::ceil(std::max(line.y0, line.y1) + reach)));
  const float paint[3] = {float(colour.red), float(colour.green), float(colour.blue)};
  for (int y = top; y <= bottom; ++y) {
    const float fromY = float(y) + 0.5f - line.y0;
    uint8_t* pixel = picture.pixels.data() + (size_t(y) * size_t(picture.width) + size_t(left)) * 4;
    for (int x = left; x <= right; ++x, pixel += 4) {
      const float fromX = float(x) + 0.5f - line.x0;
      const float along = std::clamp((fromX * dx + fromY * dy) * inverse, 0.0f, 1.0f);
      const float offX = fromX - along * dx, offY = fromY - along * dy;
      const float distance = offX * offX + offY * offY;
      if (distance >= reach * reach) continue;
      const float cover = std::min(reach - std::sqrt(distance), 1.0f);
      for (int c = 0; c < 3; ++c) {
        pixel[c] = uint8_t(float(pixel[c]) + cover * (paint[c] - float(pixel[c])));
      }
    }
  }
}

}  // namespace zarvine
