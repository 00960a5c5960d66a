#include "ui/oscillator/ForwardingCaptionControl.h"

#include "ui/oscillator/BlockWidget.h"
#include "ui/shell/Popups.h"

namespace zarvine {

bool ForwardingCaptionControl::IsHit(float x, float y) const {
  return ValueCaption::IsHit(x, y) && IsReachable(*this, y);
}

void ForwardingCaptionControl::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  ForwardMouseWheelToScroll(*this, x, y, mod, notches);
}

void ForwardingCaptionControl::ShowMenu(IPopupMenu& menu) {
  ShowPopupMenuForControl(*this, menu, mRECT);
}

}  // namespace zarvine
