// How large the window is, and what of it the next one finds.
#include <cmath>

#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/ui/Editor.h"

namespace fxedition {

void Editor::ResizeWindow(float width, float height) {
  const float scale = graphics.DrawScale();
  graphics.Resize(SnapEditorDimension(width * scale, scale),
                  SnapEditorDimension(height * scale, scale), scale);
  plugin.windowSettings.wantedWidth = plugin.windowSettings.wantedHeight = 0;
  KeepSize();
}

void Editor::ScaleWindow(float scale) {
  KeepSize();
  FitWindow(scale);
}

void Editor::RestoreWindow() {
  const float scale = graphics.DrawScale();
  WantUsualSize(plugin.windowSettings, scale);
  FitWindow(scale);
}

void Editor::FitWindow(float scale) {
  WindowSettings& settings = plugin.windowSettings;
  const WindowExtent size = FitWantedSize(graphics, settings, scale);
  settings.width = float(size.width);
  settings.height = float(size.height) - kTopBarHeight;
  graphics.Resize(size.width, size.height, scale);
  KeepSize();
}

void Editor::KeepSize() {
  WindowSettings& settings = plugin.windowSettings;
  KeepWantedSize(graphics, settings);
  settings.width = float(graphics.Width());
  settings.height = float(graphics.Height()) - kTopBarHeight;
  settings.scale = graphics.DrawScale();
  WriteSettings();
}

void Editor::WriteSettings() {
  mHasChosenSize = true;
  plugin.keepsWindowSettings = WriteSettingsFile(plugin.windowSettings);
}

// A window that is as it opened would take back what was chosen in that of another instance
// meanwhile.
void Editor::KeepSizeAtEnd() {
  WindowSettings& settings = plugin.windowSettings;
  constexpr float kRounding = 5;  // to whole pixels
  const auto isKept = [](int now, float kept) { return std::abs(float(now) - kept) < kRounding; };
  const bool isAsOpened = graphics.DrawScale() == settings.scale &&
                          isKept(graphics.Width(), settings.width) &&
                          isKept(graphics.Height(), settings.height + kTopBarHeight);
  if (mScreenFit.GiveBack(graphics, settings)) {
    if (mHasChosenSize) WriteSettings();
  } else if (!isAsOpened) {
    KeepSize();
  }
}

}  // namespace fxedition
