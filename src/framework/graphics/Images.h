#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "framework/graphics/PixelRect.h"

namespace iplug::igraphics {

struct PixelSize {
  int width = 0, height = 0;
};

// Pixels that the layer keeps: premultiplied ARGB words, top row first, no gaps between rows.
struct PixelImage {
  int width = 0, height = 0;
  std::vector<uint32_t> pixels;
  uint64_t version = 0;  // another number after every change, unique in the process
  int64_t clear = 0;     // pixels through which something may shine
  mutable std::unique_ptr<PixelImage> half;  // see HalfSize
  mutable PixelRect newer;                   // what changed since `half` was brought up to date

  PixelImage() = default;
  PixelImage(int newWidth, int newHeight);
  void MarkChanged(const PixelRect& area);
};

// The same picture at half the width and height, each pixel the mean of four, for painting it much
// smaller than it is. Kept, and made anew only where the picture changed.
const PixelImage& HalfSize(const PixelImage& image);

// Images that controls fill themselves: straight RGBA bytes, top row first. UI thread, at any time.
// Ids count up through the whole process, from 1, and are never used again.
int CreateImage(int width, int height, const uint8_t* rgba, bool repeatX);  // -1 = refused
bool UpdateImage(int id, int x, int y, int width, int height, const uint8_t* rgba, int rowPixels);
PixelSize ImageSize(int id);  // 0 x 0 when unknown or deleted
void DeleteImage(int id);

struct StoredImage {
  PixelImage pixels;
  bool repeatX = false;
};
const StoredImage* FindImage(int id);  // null when unknown or deleted

}  // namespace iplug::igraphics
