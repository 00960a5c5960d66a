#include "framework/graphics/PictureReader.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "framework/graphics/Blend.h"

namespace iplug::igraphics {

// Positions are whole numbers with 24 bits of fraction and count from the window's corner, so that
// every tile reads the same.
void ReadPicture(const PlacedPicture& placed, int x, int y, int count, uint32_t* colours) {
  constexpr double kOne = 1 << 24;
  const auto& [source, m, repeatX, shrinkX, shrinkY] = placed;
  const PixelImage& picture = *source;
  const auto stepU = int64_t(std::llround(m[0] * shrinkX * kOne));
  const auto stepV = int64_t(std::llround(m[1] * shrinkY * kOne));
  const double middleY = y + 0.5;
  int64_t u =
      std::llround(((0.5 * m[0] + middleY * m[2] + m[4]) * shrinkX - 0.5) * kOne) + x * stepU;
  int64_t v =
      std::llround(((0.5 * m[1] + middleY * m[3] + m[5]) * shrinkY - 0.5) * kOne) + x * stepV;
  const int width = picture.width, height = picture.height;
  const auto column = [&](int64_t c) {
    if (!repeatX) return ptrdiff_t(std::clamp<int64_t>(c, 0, width - 1));
    return ptrdiff_t(c >= 0 ? c % width : width - 1 - (-1 - c) % width);
  };
  const auto row = [&](int64_t r) {
    return picture.pixels.data() + std::clamp<int64_t>(r, 0, height - 1) * width;
  };
  constexpr int64_t kFraction = (1 << 24) - 1;
  if (stepU == int64_t(kOne) && stepV == 0 && !(u & kFraction) && !(v & kFraction)) {
    const uint32_t* line = row(v >> 24);
    for (int i = 0; i < count; ++i) colours[i] = line[column((u >> 24) + i)];
    return;
  }
  if (stepV == 0) {  // upright: the two rows are joined once, then only columns are left
    constexpr int kMostColumns = 2 * kPixelsAtOnce + 2;  // larger steps read a smaller copy
    const int64_t first = u >> 24;
    const int64_t columns = ((u + (count - 1) * stepU) >> 24) - first + 2;
    if (stepU >= 0 && columns <= kMostColumns) {
      const uint32_t* upper = row(v >> 24);
      const uint32_t* lower = row((v >> 24) + 1);
      const auto down = uint32_t(v >> 16 & 255);
      uint32_t joined[kMostColumns];
      if (first >= 0 && first + columns <= width) {
        for (int64_t i = 0; i < columns; ++i)
          joined[i] = Mix(upper[first + i], lower[first + i], down);
      } else {
        for (int64_t i = 0; i < columns; ++i) {
          const ptrdiff_t c = column(first + i);
          joined[i] = Mix(upper[c], lower[c], down);
        }
      }
      u -= first << 24;
      for (int i = 0; i < count; ++i, u += stepU) {
        const uint32_t* left = joined + (u >> 24);
        colours[i] = Mix(left[0], left[1], uint32_t(u >> 16 & 255));
      }
      return;
    }
  }
  for (int i = 0; i < count; ++i, u += stepU, v += stepV) {
    const uint32_t* upper = row(v >> 24);
    const uint32_t* lower = row((v >> 24) + 1);
    const ptrdiff_t left = column(u >> 24), right = column((u >> 24) + 1);
    const auto across = uint32_t(u >> 16 & 255), down = uint32_t(v >> 16 & 255);
    colours[i] =
        Mix(Mix(upper[left], upper[right], across), Mix(lower[left], lower[right], across), down);
  }
}

}  // namespace iplug::igraphics
