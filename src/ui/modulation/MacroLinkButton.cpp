#include "ui/modulation/MacroLinkButton.h"

#include "ui/kit/LinkHandle.h"
#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

MacroLinkButton::MacroLinkButton(const IRECT& r, int macro)
    : SourceHandle(r, kSourceMacro + macro) {}

void MacroLinkButton::OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) {
  ForwardMouseWheelToScroll(*this, x, y, mod, notches);
}

void MacroLinkButton::Draw(IGraphics& g) {
  DrawLinkHandle(g, mRECT, mSource, IsSelected(), mMouseIsOver);
}

}  // namespace zarvine
