#include "ui/modulation/MacroLinkButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

MacroLinkButton::MacroLinkButton(const IRECT& r, int macro) : IControl(r), mMacro(macro) {}

void MacroLinkButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "LINK"); }

}  // namespace zarvine
