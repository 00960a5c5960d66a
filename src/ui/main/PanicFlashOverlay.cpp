#include "ui/main/PanicFlashOverlay.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

PanicFlashOverlay::PanicFlashOverlay(const IRECT& r) : IControl(r) {}

void PanicFlashOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
