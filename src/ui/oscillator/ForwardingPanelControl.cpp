#include "ui/oscillator/ForwardingPanelControl.h"

#include "ui/oscillator/BlockWidget.h"
#include "ui/shell/Editor.h"

namespace zarvine {

ForwardingPanelControl::ForwardingPanelControl(const IRECT& r, const IColor& colour, bool frame)
    : IPanelControl(r, colour, frame) {
  mIgnoreMouse = false;
  mDblAsSingleClick = true;
}

void ForwardingPanelControl::OnMouseDown(float, float, const IMouseMod&) {
  Editor& editor = EditorOf(*this);
  const LinkModeState& mode = editor.linkMode;
  if (mode.IsPicking() && !mode.IsDragging()) return editor.CancelLinkMode();
  editor.CloseTransients();
}

void ForwardingPanelControl::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  ForwardMouseWheelToScroll(*this, x, y, mod, notches);
}

}  // namespace zarvine
