#pragma once

#include <optional>
#include <span>
#include <tuple>

#include "framework/core/WindowSettings.h"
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

struct WindowExtent {
  int width, height;
};

// What a large scale leaves of the window on this screen isn't what the next scale begins with: the
// wanted size stays until the user changes the window's, or wants its usual one.
void KeepWantedSize(const IGraphics& graphics, WindowSettings& settings);
void WantUsualSize(WindowSettings& settings, float scale);
// What the window's monitor has room for of the wanted size, at this scale.
WindowExtent FitWantedSize(const IGraphics& graphics, const WindowSettings& settings, float scale);

// A window that was kept on a larger screen would have its corner out of reach: once it stands, it
// gets what this screen has room for. That is no wish of the user's, so the next one is as large as
// before again.
class ScreenFit {
 public:
  // On every idle tick.
  void Tick(IGraphics& graphics, WindowSettings& settings);
  void Restart() { mTicks = 0; }  // it comes back from the full screen
  // When it closes. False: somebody has changed it since it was cut, or it wasn't.
  bool GiveBack(const IGraphics& graphics, WindowSettings& settings) const;

 private:
  // False: the screen has room for a window as it was kept.
  bool Cut(IGraphics& graphics, const WindowExtent& kept);

  int mTicks = 0;
  WindowSettings mKept;  // what the settings said before
  WindowExtent mCut{0, 0};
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
