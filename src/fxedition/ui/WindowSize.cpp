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

// What a large scale leaves of the window on this screen isn't what the next scale begins with.
void Editor::ScaleWindow(float scale) {
  WindowSettings& settings = plugin.windowSettings;
  if (settings.wantedWidth == 0 || settings.wantedHeight == 0) {
    settings.wantedWidth = float(graphics.Width());
    settings.wantedHeight = float(graphics.Height()) - kTopBarHeight;
  }
  const WindowExtent size = FitWindowToMonitor(
      graphics, {int(settings.wantedWidth), int(settings.wantedHeight + kTopBarHeight)}, scale);
  graphics.Resize(size.width, size.height, scale);
  KeepSize();
}

void Editor::KeepSize() {
  WindowSettings& settings = plugin.windowSettings;
  settings.width = float(graphics.Width());
  settings.height = float(graphics.Height()) - kTopBarHeight;
  settings.scale = graphics.DrawScale();
  WriteSettingsFile(settings);
}

}  // namespace fxedition
