#include "ui/main/PanicFlashOverlay.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

PanicFlashOverlay::PanicFlashOverlay(const IRECT& r) : IControl(r) { mIgnoreMouse = true; }

void PanicFlashOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
