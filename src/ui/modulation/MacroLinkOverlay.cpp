#include "ui/modulation/MacroLinkOverlay.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

MacroLinkOverlay::MacroLinkOverlay(const IRECT& r) : IControl(r) {}

void MacroLinkOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
