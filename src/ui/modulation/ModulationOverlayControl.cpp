#include "ui/modulation/ModulationOverlayControl.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

ModulationOverlayControl::ModulationOverlayControl(const IRECT& r) : IControl(r) {}

void ModulationOverlayControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
