#pragma once

#include <optional>
#include <span>
#include <tuple>

#include "ui/kit/Toolkit.h"

namespace zarvine {

// Window sizes in layout units that are whole numbers of pixels, so that nothing is blurred.

constexpr int kLeastWindowWidth = 400, kLeastWindowHeight = 300;
constexpr int kWindowStands = 10;  // idle ticks without another size

// The layout size that comes nearest to `wanted` pixels and still is a whole number of pixels, at
// the draw scale and the screen's. `pixels` is what it covers.
int FitFullScreenDimension(int wanted, int smallest, float scale, float screenScale, int& pixels);

// The layout size nearest to `pixels` that covers a whole even number of them at this draw scale.
int SnapEditorDimension(float pixels, float scale);
// The largest one of at most `size` layout units.
int FitEditorDimension(float size, float scale);

// What the window's monitor has room for of a size, at another scale.
struct WindowExtent {
  int width, height;
};
WindowExtent UsualWindow(float scale);
WindowExtent FitWindowToMonitor(const IGraphics& graphics, const WindowExtent& wanted, float scale);

// What the next scale begins with: `wanted` as long as the window still has the size that the last
// scale has `left` of it on this screen, and the window's own size once the user has changed that.
WindowExtent WantedWindowSize(const IGraphics& graphics, const WindowExtent& wanted,
                              const WindowExtent& left);

// What a large scale leaves of the window on this screen isn't what the next scale begins with.
// `settings` keep heights without the top bar.
template <typename Settings>
void KeepWantedSize(const IGraphics& graphics, Settings& settings, float topBarHeight) {
  const auto extent = [topBarHeight](float width, float height) {
    return WindowExtent{int(width), int(height + topBarHeight)};
  };
  const WindowExtent wanted =
      WantedWindowSize(graphics, extent(settings.wantedWidth, settings.wantedHeight),
                       extent(settings.width, settings.height));
  settings.wantedWidth = float(wanted.width);
  settings.wantedHeight = float(wanted.height) - topBarHeight;
}

// A window that was kept on a larger screen would have its corner out of reach: once it stands, it
// gets what this screen has room for. That is no wish of the user's, so the next one is as large as
// before again.
class ScreenFit {
 public:
  // On every idle tick.
  template <typename Settings>
  void Tick(IGraphics& graphics, Settings& settings, float topBarHeight) {
    if (mTicks == kWindowStands || ++mTicks < kWindowStands) return;
    if (!Cut(graphics, {int(settings.width), int(settings.height + topBarHeight)})) return;
    mKept = {settings.width, settings.height, settings.wantedWidth, settings.wantedHeight};
    if (settings.wantedWidth <= 0 || settings.wantedHeight <= 0) {
      settings.wantedWidth = settings.width;
      settings.wantedHeight = settings.height;
    }
    settings.width = float(mCut.width);
    settings.height = float(mCut.height) - topBarHeight;
  }
  void Restart() { mTicks = 0; }  // it comes back from the full screen
  // When it closes. False: it isn't as it was cut.
  template <typename Settings>
  bool GiveBack(const IGraphics& graphics, Settings& settings) const {
    if (!IsCut(graphics)) return false;
    settings.width = mKept.width;
    settings.height = mKept.height;
    settings.wantedWidth = mKept.wantedWidth;
    settings.wantedHeight = mKept.wantedHeight;
    return true;
  }

 private:
  // False: the screen has room for a window as it was kept.
  bool Cut(IGraphics& graphics, const WindowExtent& kept);
  bool IsCut(const IGraphics& graphics) const;  // and nobody has changed it since

  int mTicks = 0;
  struct {
    float width = 0, height = 0, wantedWidth = 0, wantedHeight = 0;
  } mKept;  // what the settings said before
  WindowExtent mCut{0, 0};
  float mScale = 0;
};

// Sizes that are no whole even number of pixels would blur or tremble: asks for the nearest one,
// once the window stands. Some hosts tell its old size once more before the one that they have
// agreed to, and would stay there if they were asked for it.
class EvenWindowSize {
 public:
  void Tick(IGraphics& graphics, float& keptScale);  // on every idle tick

 private:
  bool Stands(const IGraphics& graphics);

  std::optional<std::tuple<int, int, float>> mSeen;  // size in pixels and scale at the last tick
  int mTicks = kWindowStands;                        // since they changed
  PixelSize mUneven;  // of the window when it was last asked for another size
};

// A menu of scales, shown in percent: 0.5 is "100%".
int ScalePercent(float scale);
void FillScaleMenu(IPopupMenu& menu, std::span<const float> scales, float current);

}  // namespace zarvine
