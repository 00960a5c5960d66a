// How large the window is, and what of it the next one finds.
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
  WindowSettings& settings = plugin.windowSettings;
  KeepSize();
  const WindowExtent size = FitWindowToMonitor(
      graphics, {int(settings.wantedWidth), int(settings.wantedHeight + kTopBarHeight)}, scale);
  settings.width = float(size.width);
  settings.height = float(size.height) - kTopBarHeight;
  graphics.Resize(size.width, size.height, scale);
  KeepSize();
}

void Editor::KeepSize() {
  WindowSettings& settings = plugin.windowSettings;
  KeepWantedSize(graphics, settings, kTopBarHeight);
  settings.width = float(graphics.Width());
  settings.height = float(graphics.Height()) - kTopBarHeight;
  settings.scale = graphics.DrawScale();
  WriteSettingsFile(settings);
}

}  // namespace fxedition
