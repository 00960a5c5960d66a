#include "ui/main/CompactBigKeysButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

CompactBigKeysButton::CompactBigKeysButton(const IRECT& r) : IControl(r) {}

void CompactBigKeysButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "BIG"); }

}  // namespace zarvine
