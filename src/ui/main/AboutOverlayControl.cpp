#include "ui/main/AboutOverlayControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

AboutOverlayControl::AboutOverlayControl(const IRECT& r) : IControl(r) {}

void AboutOverlayControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, "ABOUT"); }

}  // namespace zarvine
