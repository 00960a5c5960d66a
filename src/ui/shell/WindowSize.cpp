// How large the editor opens, and the full screen.
#include "ui/shell/WindowSize.h"

#include <algorithm>
#include <cmath>

#include "framework/graphics/IGraphics.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "ui/kit/WindowSnap.h"
#include "ui/shell/Editor.h"

namespace zarvine {

namespace {

constexpr int kUsualMonitorWidth = 1920, kUsualMonitorHeight = 1080;

EditorSize Repaired(float width, float height, float scale) {
  const Settings defaults;
  const auto repaired = [](float value, int least, float usual) {
    return int(std::lround(std::isfinite(value) && value >= float(least) ? value : usual));
  };
  return {.width = repaired(width, kLeastWindowWidth, defaults.width),
          .height =
              repaired(height + kTopBarHeight, kLeastWindowHeight, defaults.height + kTopBarHeight),
          .scale = scale >= 0.25f && scale <= 2 ? scale : defaults.scale};
}

void Keep(Settings& settings, const EditorSize& size) {
  settings.width = float(size.width);
  settings.height = float(size.height) - kTopBarHeight;
  settings.scale = size.scale;
}

}  // namespace

EditorSize StoredEditorSize(const Settings& s) { return Repaired(s.width, s.height, s.scale); }

EditorSize WindowedEditorSize(const Settings& s) {
  return Repaired(s.prevWidth, s.prevHeight, s.prevScale);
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
  plugin.settings.wantedWidth = plugin.settings.wantedHeight = 0;
  ApplyWindowSize({SnapEditorDimension(width * scale, scale),
                   SnapEditorDimension(height * scale, scale), scale});
}

void Editor::ScaleWindow(float scale) {
  KeepWantedSize(graphics, plugin.settings);
  FitWindow(scale);
}

void Editor::RestoreWindow() {
  const float scale = StoredEditorSize(plugin.settings).scale;
  WantUsualSize(plugin.settings, scale);
  FitWindow(scale);
}

void Editor::FitWindow(float scale) {
  const WindowExtent size = FitWantedSize(graphics, plugin.settings, scale);
  ApplyWindowSize({size.width, size.height, scale});
}

void Editor::ApplyWindowSize(const EditorSize& size) {
  LeaveFullScreen();
  Keep(plugin.settings, size);
  plugin.WriteSettingsFile();
  graphics.Resize(size.width, size.height, size.scale);
}

void Editor::KeepSize() {
  Settings& settings = plugin.settings;
  if (settings.fullScreen && !plugin.IsStandalone()) {  // a host's next window is an ordinary one
    settings.fullScreen = false;
    return Keep(settings, WindowedEditorSize(settings));
  }
  if (!settings.fullScreen) KeepWantedSize(graphics, settings);
  Keep(settings, {graphics.Width(), graphics.Height(), graphics.DrawScale()});
}

void Editor::ToggleFullScreen() {
  Settings& settings = plugin.settings;
  PlatformWindow* window = graphics.GetWindow();
  EditorSize size = WindowedEditorSize(settings);
  int width = kUsualMonitorWidth, height = kUsualMonitorHeight;
  if (settings.fullScreen) {
    window->SetLetterbox(false);
    window->SetFullScreen(false, width, height);
  } else {
    KeepSize();
    settings.prevWidth = settings.width;
    settings.prevHeight = settings.height;
    settings.prevScale = settings.scale;
    if (!window->SetFullScreen(true, width, height)) {
      width = kUsualMonitorWidth;
      height = kUsualMonitorHeight;
    }
    const float scale = StoredEditorSize(settings).scale, screen = graphics.ScreenScale();
    int pixels = 0;
    size = {FitFullScreenDimension(width, kLeastWindowWidth, scale, screen, pixels),
            FitFullScreenDimension(height, kLeastWindowHeight, scale, screen, pixels), scale};
  }
  settings.fullScreen = !settings.fullScreen;
  Keep(settings, size);
  plugin.WriteSettingsFile();
  graphics.Resize(size.width, size.height, size.scale);
  if (settings.fullScreen) window->SetLetterbox(true);
}

}  // namespace zarvine
