#include "ui/main/CompactFXButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

CompactFXButton::CompactFXButton(const IRECT& r) : IControl(r) {}

void CompactFXButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "FX"); }

}  // namespace zarvine
