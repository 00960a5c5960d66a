#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "framework/graphics/PixelRect.h"

// A picture that a test painted: premultiplied ARGB words.
struct TestImage {
  int width = 0, height = 0;
  std::vector<uint32_t> pixels;

  TestImage() = default;
  TestImage(int w, int h) : width(w), height(h), pixels(size_t(w) * size_t(h)) {}
  explicit TestImage(const iplug::igraphics::PixelView& view);  // a copy

  iplug::igraphics::PixelView View() { return {pixels.data(), width, height, width}; }
  uint32_t At(int x, int y) const { return pixels[size_t(y) * size_t(width) + size_t(x)]; }
};

bool WritePng(const std::string& path, const TestImage& image);

// "" when no channel of any pixel differs by more than `tolerance`. Else what differs, and where
// the pictures lie that were written for a look: <name>-expected.png, -actual.png, -difference.png.
std::string CompareImages(const TestImage& expected, const TestImage& actual,
                          const std::string& name, int tolerance = 0);
