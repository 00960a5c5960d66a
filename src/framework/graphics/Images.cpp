#include "framework/graphics/Images.h"

#include <algorithm>
#include <map>

#include "framework/graphics/StbImage.h"
#include "framework/os/Resources.h"

namespace iplug::igraphics {

namespace {

uint64_t NextVersion() {
  static uint64_t last = 0;
  return ++last;
}

uint32_t Premultiply(const uint8_t* rgba) {
  const uint32_t a = rgba[3];
  const auto channel = [&](int i) { return (rgba[i] * a + 127) / 255; };
  return a << 24 | channel(0) << 16 | channel(1) << 8 | channel(2);
}

void CopyIn(PixelImage& image, int x, int y, int width, int height, const uint8_t* rgba,
            int rowPixels) {
  for (int row = 0; row < height; ++row) {
    const uint8_t* from = rgba + ptrdiff_t(row) * rowPixels * 4;
    uint32_t* to = image.pixels.data() + ptrdiff_t(y + row) * image.width + x;
    for (int i = 0; i < width; ++i) to[i] = Premultiply(from + 4 * i);
  }
  image.MarkChanged();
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
      version(NextVersion()) {}

void PixelImage::MarkChanged() {
  version = NextVersion();
  half.reset();
}

const PixelImage& HalfSize(const PixelImage& image) {
  if (image.half) return *image.half;
  auto half = std::make_shared<PixelImage>((image.width + 1) / 2, (image.height + 1) / 2);
  for (int y = 0; y < half->height; ++y) {
    const uint32_t* upper = image.pixels.data() + ptrdiff_t(2 * y) * image.width;
    const uint32_t* lower = 2 * y + 1 < image.height ? upper + image.width : upper;
    uint32_t* to = half->pixels.data() + ptrdiff_t(y) * half->width;
    for (int x = 0; x < half->width; ++x) {
      const int l = 2 * x, r = std::min(l + 1, image.width - 1);
      const auto mean = [&](int shift) {  // two channels at a time
        const auto pair = [&](uint32_t pixel) { return pixel >> shift & 0xFF00FF; };
        const uint32_t sum = pair(upper[l]) + pair(upper[r]) + pair(lower[l]) + pair(lower[r]);
        return (sum + 0x20002) >> 2 & 0xFF00FF;
      };
      to[x] = mean(0) | mean(8) << 8;
    }
  }
  image.half = std::move(half);
  return *image.half;
}

IBitmap LoadBitmap(const std::string& name) {
  static std::map<std::string, IBitmap> loaded;
  const auto [known, isNew] = loaded.try_emplace(name);
  if (!isNew) return known->second;
  int width = 0, height = 0;
  std::vector<uint8_t> rgba;
  const auto file = FindResource(name);
  if (!file || !DecodePngOrJpeg(*file, width, height, rgba)) return {};
  auto pixels = std::make_shared<PixelImage>(width, height);
  CopyIn(*pixels, 0, 0, width, height, rgba.data(), width);
  return known->second = IBitmap(std::move(pixels));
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
