#include "framework/graphics/Images.h"

#include <algorithm>
#include <map>

#include "framework/graphics/Blend.h"

namespace iplug::igraphics {

namespace {

uint64_t NextVersion() {
  static uint64_t last = 0;
  return ++last;
}

uint32_t Premultiply(uint32_t rgba) {
  const uint32_t a = rgba >> 24;
  const auto channel = [&](int shift) { return Scale255(rgba >> shift & 255, a); };
  return a << 24 | channel(0) << 16 | channel(8) << 8 | channel(16);
}

int CountClear(const uint32_t* pixels, int count) {
  return int(std::count_if(pixels, pixels + count, [](uint32_t p) { return p < 0xFF000000; }));
}

void CopyIn(PixelImage& image, int x, int y, int width, int height, const uint8_t* rgba,
            int rowPixels) {
  const bool whole = width == image.width && height == image.height;
  if (whole) image.clear = 0;
  for (int row = 0; row < height; ++row) {
    const uint8_t* from = rgba + ptrdiff_t(row) * rowPixels * 4;
    uint32_t* to = image.pixels.data() + ptrdiff_t(y + row) * image.width + x;
    if (!whole && image.clear > 0) image.clear -= CountClear(to, width);
    uint32_t all = 0xFF000000, pixel;  // most pictures are opaque: then red and blue change places
    for (int i = 0; i < width; ++i) {
      std::memcpy(&pixel, from + 4 * i, 4);
      all &= pixel;
      to[i] = (pixel & 0xFF00FF00) | (pixel >> 16 & 0xFF) | (pixel & 0xFF) << 16;
    }
    if (all == 0xFF000000) continue;
    for (int i = 0; i < width; ++i) {
      std::memcpy(&pixel, from + 4 * i, 4);
      to[i] = Premultiply(pixel);
    }
    image.clear += CountClear(to, width);
  }
  image.MarkChanged({x, y, x + width, y + height});
}

// Node-based: pointers to the images stay good while others come and go.
std::map<int, StoredImage>& Store() {
  static std::map<int, StoredImage> images;
  return images;
}

}  // namespace

PixelImage::PixelImage(int newWidth, int newHeight)
    : width(newWidth),
      height(newHeight),
      pixels(size_t(newWidth) * size_t(newHeight)),
      version(NextVersion()),
      clear(int64_t(newWidth) * newHeight) {}

void PixelImage::MarkChanged(const PixelRect& area) {
  version = NextVersion();
  newer = newer.Union(area);
}

const PixelImage& HalfSize(const PixelImage& image) {
  if (!image.half) {
    image.half = std::make_unique<PixelImage>((image.width + 1) / 2, (image.height + 1) / 2);
    image.newer = {0, 0, image.width, image.height};
  }
  PixelImage& half = *image.half;
  if (image.newer.IsEmpty()) return half;
  const PixelRect area{image.newer.left / 2, image.newer.top / 2, (image.newer.right + 1) / 2,
                       (image.newer.bottom + 1) / 2};
  for (int y = area.top; y < area.bottom; ++y) {
    const uint32_t* upper = image.pixels.data() + ptrdiff_t(2 * y) * image.width;
    const uint32_t* lower = 2 * y + 1 < image.height ? upper + image.width : upper;
    uint32_t* to = half.pixels.data() + ptrdiff_t(y) * half.width;
    int x = area.left;
    for (; x + 4 <= std::min(area.right, image.width / 2); x += 4) {
      const auto mean = [&](int shift) {  // two channels at a time
        const auto pair = [&](const uint32_t* from) {
          return EightHalves(Load(from) >> shift & 0xFF00FF);
        };
        const auto a = FourPixels(pair(upper + 2 * x) + pair(lower + 2 * x));
        const auto b = FourPixels(pair(upper + 2 * x + 4) + pair(lower + 2 * x + 4));
        const auto sum = EightHalves(__builtin_shufflevector(a, b, 0, 2, 4, 6)) +
                         EightHalves(__builtin_shufflevector(a, b, 1, 3, 5, 7));
        return FourPixels((sum + 2) >> 2);
      };
      Store(to + x, mean(0) | mean(8) << 8);
    }
    for (; x < area.right; ++x) {
      const int l = 2 * x, r = std::min(l + 1, image.width - 1);
      const auto mean = [&](int shift) {
        const auto pair = [&](uint32_t pixel) { return pixel >> shift & 0xFF00FF; };
        const uint32_t sum = pair(upper[l]) + pair(upper[r]) + pair(lower[l]) + pair(lower[r]);
        return (sum + 0x20002) >> 2 & 0xFF00FF;
      };
      to[x] = mean(0) | mean(8) << 8;
    }
  }
  half.MarkChanged(area);
  image.newer = {};
  return half;
}

int CreateImage(int width, int height, const uint8_t* rgba, bool repeatX) {
  constexpr int kLongestSide = 32768;
  if (width < 1 || height < 1 || width > kLongestSide || height > kLongestSide || !rgba) return -1;
  static int lastId = 0;
  StoredImage& image = Store()[++lastId];
  image.pixels = PixelImage(width, height);
  image.repeatX = repeatX;
  CopyIn(image.pixels, 0, 0, width, height, rgba, width);
  return lastId;
}

bool UpdateImage(int id, int x, int y, int width, int height, const uint8_t* rgba, int rowPixels) {
  const auto found = Store().find(id);
  if (found == Store().end() || !rgba) return false;
  PixelImage& image = found->second.pixels;
  if (x < 0 || y < 0 || width < 1 || height < 1 || width > image.width - x ||
      height > image.height - y || rowPixels < width)
    return false;
  CopyIn(image, x, y, width, height, rgba, rowPixels);
  return true;
}

PixelSize ImageSize(int id) {
  const StoredImage* image = FindImage(id);
  return image ? PixelSize{image->pixels.width, image->pixels.height} : PixelSize{};
}

void DeleteImage(int id) { Store().erase(id); }

const StoredImage* FindImage(int id) {
  const auto found = Store().find(id);
  return found == Store().end() ? nullptr : &found->second;
}

}  // namespace iplug::igraphics
