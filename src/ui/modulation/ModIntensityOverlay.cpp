#include "ui/modulation/ModIntensityOverlay.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

ModIntensityOverlay::ModIntensityOverlay(const IRECT& r) : IControl(r) { mIgnoreMouse = true; }

void ModIntensityOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
