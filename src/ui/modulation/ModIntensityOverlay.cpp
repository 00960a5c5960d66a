#include "ui/modulation/ModIntensityOverlay.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

ModIntensityOverlay::ModIntensityOverlay(const IRECT& r) : IControl(r) {}

void ModIntensityOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
