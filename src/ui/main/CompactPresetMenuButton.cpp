#include "ui/main/CompactPresetMenuButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

CompactPresetMenuButton::CompactPresetMenuButton(const IRECT& r) : IControl(r) {}

void CompactPresetMenuButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "PRESETS"); }

}  // namespace zarvine
