#include "ui/main/CompactPanicButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

CompactPanicButton::CompactPanicButton(const IRECT& r) : IControl(r) {}

void CompactPanicButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "PANIC"); }

}  // namespace zarvine
