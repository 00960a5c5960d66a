// How large the window is, and what of it the next one finds.
#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/ui/Editor.h"

namespace fxedition {

void Editor::ResizeWindow(float width, float height) {
  const float scale = graphics.DrawScale();
  graphics.Resize(SnapEditorDimension(width * scale, scale),
                  SnapEditorDimension(height * scale, scale), scale);
  KeepSize();
}

void Editor::ScaleWindow(float scale) {
  const WindowExtent size = FitWindowToMonitor(graphics, scale);
  graphics.Resize(size.width, size.height, scale);
  KeepSize();
}

void Editor::KeepSize() {
  plugin.windowSettings = {.width = float(graphics.Width()),
                           .height = float(graphics.Height()) - kTopBarHeight,
                           .scale = graphics.DrawScale()};
  WriteSettingsFile(plugin.windowSettings);
}

}  // namespace fxedition
