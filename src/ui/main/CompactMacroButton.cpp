#include "ui/main/CompactMacroButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

CompactMacroButton::CompactMacroButton(const IRECT& r) : IControl(r) {}

void CompactMacroButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "MACRO"); }

}  // namespace zarvine
