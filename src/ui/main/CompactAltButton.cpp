#include "ui/main/CompactAltButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

CompactAltButton::CompactAltButton(const IRECT& r) : IControl(r) {}

void CompactAltButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "ALT"); }

}  // namespace zarvine
