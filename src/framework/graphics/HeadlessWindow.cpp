#include "framework/graphics/HeadlessWindow.h"

#include <algorithm>

namespace iplug::igraphics {

bool HeadlessWindow::Open(void*, int width, int height, const std::string&) {
  SetSize(width, height);
  return true;
}

void HeadlessWindow::SetSize(int width, int height) {
  mWidth = width;
  mHeight = height;
  mPixels.assign(size_t(width) * size_t(height), 0);
}

void HeadlessWindow::Present(const PixelView& frame, std::span<const PixelRect> changed) {
  for (const PixelRect& area : changed) {
    const PixelRect r = area.Intersect({0, 0, mWidth, mHeight});
    for (int y = r.top; y < r.bottom && r.left < r.right; ++y) {
      const uint32_t* row = frame.pixels + size_t(y) * size_t(frame.stride);
      std::copy(row + r.left, row + r.right, mPixels.begin() + y * mWidth + r.left);
    }
  }
}

void HeadlessWindow::HidePointer(bool hide, bool lock) {
  mPointerHidden = hide;
  mPointerLocked = hide && lock;
}

}  // namespace iplug::igraphics
