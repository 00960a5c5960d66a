#include "ui/main/WheelSettingsOverlay.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

WheelSettingsOverlay::WheelSettingsOverlay(const IRECT& r) : IControl(r) {}

void WheelSettingsOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, "WHEELS"); }

}  // namespace zarvine
