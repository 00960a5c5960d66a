#include "ui/modulation/MacroLinkOverlay.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

MacroLinkOverlay::MacroLinkOverlay(const IRECT& r) : IControl(r) { mIgnoreMouse = true; }

void MacroLinkOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
