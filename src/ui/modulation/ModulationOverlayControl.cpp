#include "ui/modulation/ModulationOverlayControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

ModulationOverlayControl::ModulationOverlayControl(const IRECT& r) : IControl(r) {
  mIgnoreMouse = true;
}

void ModulationOverlayControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
