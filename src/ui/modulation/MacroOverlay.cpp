#include "ui/modulation/MacroOverlay.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

MacroOverlay::MacroOverlay(const IRECT& r) : IControl(r) {}

void MacroOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, "MACROS"); }

}  // namespace zarvine
