#include "ui/modulation/MacroOverlay.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

MacroOverlay::MacroOverlay(const IRECT& r) : IControl(r) {}

void MacroOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, "MACROS"); }

}  // namespace zarvine
