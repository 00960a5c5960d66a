#include "ui/kit/WindowSnap.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace zarvine {

namespace {

// Rounding may have left a little.
bool IsWhole(float value) { return std::fabs(value - std::round(value)) < 0.001f; }
bool IsEven(float value) { return IsWhole(value) && std::lround(value) % 2 == 0; }

// For the editor: what surrounds it needs its room, too. Where the desktop keeps the host's window
// smaller than the editor, only what stands before it is known.
PixelSize RoomAt(const WindowGeometry& place) {
  // More than that is no toolbar: on a scaled desktop some hosts make too large a window.
  constexpr int kMostBeside = 80, kMostAbove = 160;
  const PixelRect &own = place.window, &outer = place.topLevel;
  const int beside = std::max(outer.Width() - own.Width(), own.left - outer.left);
  const int above = std::max(outer.Height() - own.Height(), own.top - outer.top);
  return {
      place.monitor.Width() - place.frameLeft - place.frameRight - std::min(beside, kMostBeside),
      place.monitor.Height() - place.frameTop - place.frameBottom - std::min(above, kMostAbove)};
}

// What the window's monitor has room for.
WindowExtent FitToMonitor(const IGraphics& graphics, float width, float height, float scale) {
  if (const auto place = graphics.GetWindow()->Geometry()) {
    const PixelSize room = RoomAt(*place);
    const float total = graphics.ScreenScale() * scale;
    width = std::min(width, float(room.width) / total);
    height = std::min(height, float(room.height) / total);
  }
  return {FitEditorDimension(width, scale), FitEditorDimension(height, scale)};
}

}  // namespace

int FitFullScreenDimension(int wanted, int smallest, float scale, float screenScale, int& pixels) {
  constexpr int kFurthest = 4096;
  const float total = scale * screenScale;
  const int start = std::max(int(std::lround(float(wanted) / total)), smallest);
  int best = start;
  int bestDistance = -1;
  pixels = int(std::lround(float(start) * total));
  for (int i = 0; i <= kFurthest && (bestDistance < 0 || i * total <= bestDistance + 1); ++i) {
    for (const int candidate : {start - i, start + i}) {
      const float unscaled = float(candidate) * scale;
      const float covered = std::round(unscaled) * screenScale;
      if (candidate < smallest || !IsWhole(unscaled) || !IsWhole(covered)) continue;
      const int whole = int(std::lround(covered));
      const int distance = std::abs(wanted - whole);
      const bool isNearer = bestDistance < 0 || distance < bestDistance ||
                            (distance == bestDistance && whole <= wanted && pixels > wanted);
      if (!isNearer) continue;
      best = candidate;
      bestDistance = distance;
      pixels = whole;
    }
  }
  return best;
}

int SnapEditorDimension(float pixels, float scale) {
  const int nearest = int(std::lround(pixels / scale));
  for (int way = 0; way <= 40; ++way) {
    for (const int candidate : {nearest + way, nearest - way}) {
      if (candidate > 0 && IsEven(float(candidate) * scale)) return candidate;
    }
  }
  return nearest + nearest % 2;
}

int FitEditorDimension(float size, float scale) {
  constexpr int kFurthest = 20, kSmallest = 100;
  const int most = int(size);
  for (int candidate = most; candidate >= std::max(most - kFurthest, kSmallest); --candidate) {
    if (IsEven(float(candidate) * scale)) return candidate;
  }
  return most - most % 2;
}

void KeepWantedSize(const IGraphics& graphics, WindowSettings& settings) {
  // Sizes are rounded, and from a window as large as the screen panels take a little more.
  constexpr float kRounding = 20;
  const auto isLeft = [](float now, float before, float wish) {
    return std::abs(now - before) <= (before < wish - kRounding ? before / 10 : kRounding);
  };
  const float width = float(graphics.Width()), height = float(graphics.Height());
  const float wantedHeight = settings.wantedHeight + kTopBarHeight;
  const bool isWanted = settings.wantedWidth >= kLeastWindowWidth &&
                        wantedHeight >= kLeastWindowHeight &&
                        isLeft(width, settings.width, settings.wantedWidth) &&
                        isLeft(height, settings.height + kTopBarHeight, wantedHeight);
  if (isWanted) return;
  settings.wantedWidth = width;
  settings.wantedHeight = height - kTopBarHeight;
}

void WantUsualSize(WindowSettings& settings, float scale) {
  constexpr int kWidth = 1600, kHeight = 1030;
  settings.wantedWidth = float(SnapEditorDimension(kWidth * scale, scale));
  settings.wantedHeight = float(SnapEditorDimension(kHeight * scale, scale)) - kTopBarHeight;
}

WindowExtent FitWantedSize(const IGraphics& graphics, const WindowSettings& settings, float scale) {
  return FitToMonitor(graphics, settings.wantedWidth, settings.wantedHeight + kTopBarHeight, scale);
}

void ScreenFit::Tick(IGraphics& graphics, WindowSettings& settings) {
  if (mTicks == kWindowStands || ++mTicks < kWindowStands) return;
  if (!Cut(graphics, {int(settings.width), int(settings.height + kTopBarHeight)})) return;
  mKept = settings;
  mKept.scale = graphics.DrawScale();
  if (settings.wantedWidth <= 0 || settings.wantedHeight <= 0) {
    settings.wantedWidth = settings.width;
    settings.wantedHeight = settings.height;
  }
  settings.width = float(mCut.width);
  settings.height = float(mCut.height) - kTopBarHeight;
}

bool ScreenFit::GiveBack(const IGraphics& graphics, WindowSettings& settings) const {
  const bool isCut = graphics.Width() == mCut.width && graphics.Height() == mCut.height &&
                     graphics.DrawScale() == mKept.scale;
  if (isCut) settings = mKept;
  return isCut;
}

bool ScreenFit::Cut(IGraphics& graphics, const WindowExtent& kept) {
  const auto place = graphics.GetWindow()->Geometry();
  if (!place) return false;
  const PixelRect &own = place->window, &outer = place->topLevel;
  // Docked in a large window of its host, it has room there whatever shows of that.
  if (2 * own.Width() < outer.Width() || 2 * own.Height() < outer.Height()) return false;
  if (!own.Intersects(outer)) return false;  // scrolled out of it
  const PixelSize most = RoomAt(*place);
  const float total = graphics.TotalScale();
  const auto pixels = [total](int units) { return int(std::lround(float(units) * total)); };
  if (pixels(kept.width) <= most.width && pixels(kept.height) <= most.height) return false;
  const float scale = graphics.DrawScale();
  const WindowExtent room = FitToMonitor(graphics, float(kept.width), float(kept.height), scale);
  // The desktop may have cut it already.
  const bool isLarger = graphics.Width() > room.width || graphics.Height() > room.height;
  if (isLarger && !graphics.Resize(room.width, room.height, scale)) return false;
  mCut = {graphics.Width(), graphics.Height()};
  return true;
}

bool EvenWindowSize::Stands(const IGraphics& graphics) {
  const PixelSize size = graphics.WindowSize();
  const std::tuple now{size.width, size.height, graphics.DrawScale()};
  mTicks = mSeen.value_or(now) == now ? std::min(mTicks + 1, kWindowStands) : 0;
  mSeen = now;
  return mTicks == kWindowStands;
}

void EvenWindowSize::Tick(IGraphics& graphics, float& keptScale) {
  const float now = graphics.DrawScale();
  if (now <= 0.01f || !Stands(graphics)) return;
  const float rounded = std::round(20 * now) / 20;
  const float scale = std::fabs(now - rounded) < 0.015f ? rounded : now;
  const int width = SnapEditorDimension(float(graphics.Width()) * now, scale);
  const int height = SnapEditorDimension(float(graphics.Height()) * now, scale);
  const bool fits =
      std::fabs(scale - now) <= 0.001f && width == graphics.Width() && height == graphics.Height();
  const PixelSize window = graphics.WindowSize();
  // Tiled and maximised windows and those of some hosts keep their size: they are asked once.
  if (fits || (window.width == mUneven.width && window.height == mUneven.height)) return;
  mUneven = window;
  keptScale = scale;
  graphics.Resize(width, height, scale);
}

int ScalePercent(float scale) { return int(std::lround(200 * scale)); }

void FillScaleMenu(IPopupMenu& menu, std::span<const float> scales, float current) {
  menu.Clear();
  for (const float scale : scales) {
    const bool isCurrent = ScalePercent(scale) == ScalePercent(current);
    menu.AddItem(std::to_string(ScalePercent(scale)) + "%", -1, IPopupMenu::CheckedIf(isCurrent));
  }
}

}  // namespace zarvine
