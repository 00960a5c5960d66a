#include "ui/main/CompactHideKeyButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

CompactHideKeyButton::CompactHideKeyButton(const IRECT& r) : IControl(r) {}

void CompactHideKeyButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "KEYS"); }

}  // namespace zarvine
