#include "framework/graphics/PictureReader.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "framework/graphics/Blend.h"

namespace iplug::igraphics {

namespace {

// A row between two others.
void MixRows(uint32_t* to, const uint32_t* upper, const uint32_t* lower, int count, uint32_t down) {
  const FourPixels weight = {down, down, down, down};
  for (; count >= 4; count -= 4, to += 4, upper += 4, lower += 4)
    Store(to, MixFour(Load(upper), Load(lower), weight));
  for (int i = 0; i < count; ++i) to[i] = Mix(upper[i], lower[i], down);
}

// Pixels between two columns each, from `at` on, in steps; both with 24 bits of fraction.
void MixColumns(uint32_t* to, const uint32_t* from, int count, uint64_t at, uint64_t step) {
  using Pairs = uint64_t __attribute__((vector_size(16)));
  const auto pair = [&](uint64_t place) {
    uint64_t pixels;
    std::memcpy(&pixels, from + (place >> 24), sizeof pixels);
    return pixels;
  };
  const auto low = uint32_t(at), by = uint32_t(step);
  FourPixels places = {low, low + by, low + 2 * by, low + 3 * by};
  for (; count >= 4; count -= 4, to += 4, at += 4 * step, places += 4 * by) {
    const auto a = FourPixels(Pairs{pair(at), pair(at + step)});
    const auto b = FourPixels(Pairs{pair(at + 2 * step), pair(at + 3 * step)});
    Store(to, MixFour(__builtin_shufflevector(a, b, 0, 2, 4, 6),
                      __builtin_shufflevector(a, b, 1, 3, 5, 7), places >> 16 & 255));
  }
  for (int i = 0; i < count; ++i, at += step)
    to[i] = Mix(from[at >> 24], from[(at >> 24) + 1], uint32_t(at >> 16 & 255));
}

}  // namespace

// Positions are whole numbers with 24 bits of fraction and count from the window's corner, so that
// every tile reads the same.
void ReadPicture(const PlacedPicture& placed, int x, int y, int count, uint32_t* colours) {
  constexpr double kOne = 1 << 24;
  const auto& [source, to, repeatX, shrinkX, shrinkY] = placed;
  const PixelImage& picture = *source;
  const auto stepU = int64_t(std::llround(to.scaleX * shrinkX * kOne));
  int64_t u = std::llround(((0.5 * to.scaleX + to.x) * shrinkX - 0.5) * kOne) + x * stepU;
  const int64_t v = std::llround((((y + 0.5) * to.scaleY + to.y) * shrinkY - 0.5) * kOne);
  const int width = picture.width, height = picture.height;
  const auto column = [&](int64_t c) {
    if (!repeatX) return ptrdiff_t(std::clamp<int64_t>(c, 0, width - 1));
    return ptrdiff_t(c >= 0 ? c % width : width - 1 - (-1 - c) % width);
  };
  const auto row = [&](int64_t r) {
    return picture.pixels.data() + std::clamp<int64_t>(r, 0, height - 1) * width;
  };
  const uint32_t* upper = row(v >> 24);
  const uint32_t* lower = row((v >> 24) + 1);
  const auto down = uint32_t(v >> 16 & 255);
  constexpr int64_t kFraction = (1 << 24) - 1;
  // The columns from the first that is read to the last.
  const int64_t first = u >> 24;
  const int64_t columns = ((u + (count - 1) * stepU) >> 24) - first + 2;
  constexpr int kMostColumns = 2 * kPixelsAtOnce + 2;  // larger steps read a smaller copy
  if (stepU >= 0 && columns <= kMostColumns) {
    // The two rows are joined once, in pieces that end where the picture does, then only columns
    // are left.
    uint32_t joined[kMostColumns];
    for (int i = 0; i < int(columns);) {
      const int64_t at = first + i;
      const ptrdiff_t c = column(at);
      const bool beside = !repeatX && (at < 0 || at >= width);
      const int length = beside ? 1 : int(std::min<int64_t>(columns - i, width - c));
      MixRows(joined + i, upper + c, lower + c, length, down);
      i += length;
    }
    if (stepU == int64_t(kOne) && !(u & kFraction)) {
      std::copy_n(joined, count, colours);
    } else {
      MixColumns(colours, joined, count, uint64_t(u & kFraction), uint64_t(stepU));
    }
    return;
  }
  for (int i = 0; i < count; ++i, u += stepU) {
    const ptrdiff_t left = column(u >> 24), right = column((u >> 24) + 1);
    const auto across = uint32_t(u >> 16 & 255);
    colours[i] =
        Mix(Mix(upper[left], upper[right], across), Mix(lower[left], lower[right], across), down);
  }
}

}  // namespace iplug::igraphics
