#include "ui/main/MobileModeToggleButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

MobileModeToggleButton::MobileModeToggleButton(const IRECT& r) : IControl(r) {}

void MobileModeToggleButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "BIG KEYS"); }

}  // namespace zarvine
