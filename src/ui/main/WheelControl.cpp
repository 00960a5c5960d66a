/*
 * Opens the wheel settings overlay on a right press and leaves other presses to the framework's
 * wheel.
 */
#include "ui/main/WheelControl.h"

#include "ui/main/WheelSettingsOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

void WheelControl::OnMouseDown(float x, float y, const IMouseMod& mod) {
  if (!mod.R) return IWheelControl::OnMouseDown(x, y, mod);
  Editor& editor = EditorOf(*this);
  editor.ShowOverlay(editor.wheelSettingsOverlay, true);
}

}  // namespace zarvine
