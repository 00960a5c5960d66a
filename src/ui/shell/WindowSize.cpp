// How large the editor opens, and the full screen.
#include "ui/shell/WindowSize.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "framework/graphics/IGraphics.h"
#include "plugin/AllThemes.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr float kTopBarHeight = 130;
constexpr int kSmallestWidth = 400, kSmallestHeight = 300;
constexpr int kUsualMonitorWidth = 1920, kUsualMonitorHeight = 1080;

EditorSize Repaired(float width, float height, float scale) {
  const Settings defaults;
  const auto isAtLeast = [](float value, int least) {
    return std::isfinite(value) && value >= float(least);
  };
  return {.width = int(std::lround(isAtLeast(width, kSmallestWidth) ? width : defaults.width)),
          .height = int(std::lround(
              (isAtLeast(height, kSmallestHeight) ? height : defaults.height) + kTopBarHeight)),
          .scale = scale >= 0.25f && scale <= 2 ? scale : defaults.scale};
}

void Keep(Settings& settings, const EditorSize& size) {
  settings.width = float(size.width);
  settings.height = float(size.height) - kTopBarHeight;
  settings.scale = size.scale;
}

// But for its rounding.
bool IsWhole(float value) { return std::fabs(value - std::round(value)) < 0.001f; }
bool IsEven(float value) { return IsWhole(value) && std::lround(value) % 2 == 0; }

constexpr float kScales[] = {0.5f, 0.55f, 0.6f, 0.7f, 0.75f, 1, 1.5f};
int Percent(float scale) { return int(std::lround(200 * scale)); }

}  // namespace

EditorSize StoredEditorSize(const Settings& s) { return Repaired(s.width, s.height, s.scale); }

EditorSize WindowedEditorSize(const Settings& s) {
  return Repaired(s.prevWidth, s.prevHeight, s.prevScale);
}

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

void FillScaleMenu(IPopupMenu& menu, float current) {
  menu.Clear();
  for (const float scale : kScales) {
    menu.AddItem(std::to_string(Percent(scale)) + "%", -1,
                 Percent(scale) == Percent(current) ? IPopupMenu::kChecked : IPopupMenu::kNone);
  }
}

float ScaleOfMenuItem(int item) {
  return item >= 0 && item < int(std::size(kScales)) ? kScales[item] : kScales[0];
}

void Editor::LeaveFullScreen() {
  if (!plugin.settings.fullScreen) return;
  plugin.settings.fullScreen = false;
  int width = 0, height = 0;
  graphics.GetWindow()->SetLetterbox(false);
  graphics.GetWindow()->SetFullScreen(false, width, height);
}

void Editor::ResizeWindow(float width, float height) {
  const float scale = StoredEditorSize(plugin.settings).scale;
  ApplyWindowSize({SnapEditorDimension(width * scale, scale),
                   SnapEditorDimension(height * scale, scale), scale});
}

void Editor::ScaleWindow(float scale) {
  float width = float(graphics.Width()), height = float(graphics.Height());
  if (const auto place = graphics.GetWindow()->Geometry()) {
    // What surrounds the editor needs its room too.
    const auto room = [&](int monitor, int topLevel, int own, int frames) {
      return float(monitor - frames - (topLevel - own)) / (graphics.ScreenScale() * scale);
    };
    width = std::min(width, room(place->monitor.Width(), place->topLevel.Width(),
                                 place->window.Width(), place->frameLeft + place->frameRight));
    height = std::min(height, room(place->monitor.Height(), place->topLevel.Height(),
                                   place->window.Height(), place->frameTop + place->frameBottom));
  }
  ApplyWindowSize({FitEditorDimension(width, scale), FitEditorDimension(height, scale), scale});
}

void Editor::ApplyWindowSize(const EditorSize& size) {
  LeaveFullScreen();
  Keep(plugin.settings, size);
  plugin.WriteSettingsFile();
  graphics.Resize(size.width, size.height, size.scale);
}

void Zarvine::KeepEditorSize() {
  const auto* graphics = GetUI();
  if (!graphics) return;
  if (settings.fullScreen && !IsStandalone()) {  // a host's next window is an ordinary one
    settings.fullScreen = false;
    return Keep(settings, WindowedEditorSize(settings));
  }
  Keep(settings, {graphics->Width(), graphics->Height(), graphics->DrawScale()});
}

void Zarvine::ToggleFullScreen() {
  iplug::igraphics::IGraphics* graphics = GetUI();
  if (!graphics) return;
  iplug::igraphics::PlatformWindow* window = graphics->GetWindow();
  EditorSize size = WindowedEditorSize(settings);
  int width = kUsualMonitorWidth, height = kUsualMonitorHeight;
  if (settings.fullScreen) {
    window->SetLetterbox(false);
    window->SetFullScreen(false, width, height);
  } else {
    KeepEditorSize();
    settings.prevWidth = settings.width;
    settings.prevHeight = settings.height;
    settings.prevScale = settings.scale;
    if (!window->SetFullScreen(true, width, height)) {
      width = kUsualMonitorWidth;
      height = kUsualMonitorHeight;
    }
    const float scale = StoredEditorSize(settings).scale, screen = graphics->ScreenScale();
    int pixels = 0;
    size = {FitFullScreenDimension(width, kSmallestWidth, scale, screen, pixels),
            FitFullScreenDimension(height, kSmallestHeight, scale, screen, pixels), scale};
  }
  settings.fullScreen = !settings.fullScreen;
  Keep(settings, size);
  WriteSettingsFile();
  graphics->Resize(size.width, size.height, size.scale);
  if (settings.fullScreen) window->SetLetterbox(true);
}

}  // namespace zarvine
