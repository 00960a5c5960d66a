#include "ui/main/SettingsOverlay.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

SettingsOverlay::SettingsOverlay(const IRECT& r) : IControl(r) {}

void SettingsOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, "SETTINGS"); }

}  // namespace zarvine
