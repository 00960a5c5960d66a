#pragma once

#include <vector>

#include "framework/graphics/PlatformWindow.h"

namespace iplug::igraphics {

// A window without a screen, for tests and tools: it keeps what it is shown.
class HeadlessWindow : public PlatformWindow {
 public:
  explicit HeadlessWindow(float screenScale = 1) : mScreenScale(screenScale) {}

  bool Open(void* parent, int width, int height, const std::string& title) override;
  void Show() override {}
  void SetOwner(void*) override {}
  float ScreenScale() const override { return mScreenScale; }
  void SetSize(int width, int height) override;
  void Move(int, int) override {}
  void SetSizeLimits(const PixelRect&, const PixelRect&) override {}
  void Present(const PixelView& frame, std::span<const PixelRect> changed) override;
  void SetCursor(Cursor) override {}
  void HidePointer(bool hide, bool lock) override;
  void FocusKeyboard() override {}
  void Raise() override {}
  void* NativeId() const override { return nullptr; }
  std::optional<WindowGeometry> Geometry() const override {
    const PixelRect here{0, 0, mWidth, mHeight};
    if (!monitor) return std::nullopt;
    return WindowGeometry{.monitor = *monitor, .window = here, .topLevel = here};
  }
  bool SetFullScreen(bool, int&, int&) override { return false; }
  bool IsFullScreen() const override { return false; }
  void SetLetterbox(bool) override {}
  bool IsHiddenByHost() const override { return isHidden; }

  std::optional<PixelRect> monitor;  // that it is taken to stand on
  bool isHidden = false;             // by its host

  // Premultiplied ARGB, rows without gaps.
  const std::vector<uint32_t>& Pixels() const { return mPixels; }
  int Width() const { return mWidth; }
  int Height() const { return mHeight; }
  bool IsPointerHidden() const { return mPointerHidden; }
  bool IsPointerLocked() const { return mPointerLocked; }

 private:
  const float mScreenScale;
  int mWidth = 0, mHeight = 0;
  std::vector<uint32_t> mPixels;
  bool mPointerHidden = false, mPointerLocked = false;
};

}  // namespace iplug::igraphics
