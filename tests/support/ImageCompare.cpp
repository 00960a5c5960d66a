#include "support/ImageCompare.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "support/PngWriter.h"

TestImage::TestImage(const iplug::igraphics::PixelView& view) : TestImage(view.width, view.height) {
  for (int y = 0; y < height; ++y)
    std::copy_n(view.pixels + ptrdiff_t(y) * view.stride, width,
                pixels.begin() + ptrdiff_t(y) * width);
}

bool WritePng(const std::string& path, const TestImage& image) {
  std::vector<uint8_t> rgba;
  rgba.reserve(image.pixels.size() * 4);
  for (const uint32_t pixel : image.pixels) {
    const uint32_t alpha = pixel >> 24;
    for (const int shift : {16, 8, 0}) {
      const uint32_t channel = pixel >> shift & 255;
      rgba.push_back(uint8_t(alpha == 0 ? 0 : std::min(channel * 255 / alpha, 255u)));
    }
    rgba.push_back(uint8_t(alpha));
  }
  return WriteRgbaPng(path, image.width, image.height, rgba);
}

std::string CompareImages(const TestImage& expected, const TestImage& actual,
                          const std::string& name, int tolerance) {
  const auto size = [](const TestImage& i) {
    return std::to_string(i.width) + " x " + std::to_string(i.height);
  };
  if (expected.width != actual.width || expected.height != actual.height)
    return "sizes differ: expected " + size(expected) + ", got " + size(actual);
  if (expected.pixels == actual.pixels) return {};

  TestImage difference(expected.width, expected.height);
  int pixels = 0, largest = 0, firstX = 0, firstY = 0;
  for (size_t i = 0; i < expected.pixels.size(); ++i) {
    int furthest = 0;
    for (const int shift : {0, 8, 16, 24})
      furthest = std::max(furthest, std::abs(int(expected.pixels[i] >> shift & 255) -
                                             int(actual.pixels[i] >> shift & 255)));
    largest = std::max(largest, furthest);
    difference.pixels[i] = furthest > tolerance ? 0xFFFFFFFF : 0xFF000000;
    if (furthest <= tolerance) continue;
    if (pixels++ == 0) {
      firstX = int(i) % expected.width;
      firstY = int(i) / expected.width;
    }
  }
  if (pixels == 0) return {};
  std::error_code error;
  const auto folder = std::filesystem::temp_directory_path(error) /
                      ("zarvine-pictures-" + std::to_string(getuid()));
  std::filesystem::create_directories(folder, error);
  const std::string path = (folder / name).string();
  WritePng(path + "-expected.png", expected);
  WritePng(path + "-actual.png", actual);
  WritePng(path + "-difference.png", difference);
  return std::to_string(pixels) + " pixels differ, by up to " + std::to_string(largest) +
         ", first at (" + std::to_string(firstX) + ", " + std::to_string(firstY) + "); see " +
         path + "-*.png";
}
