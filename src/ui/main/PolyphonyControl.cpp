#include "ui/main/PolyphonyControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

PolyphonyControl::PolyphonyControl(const IRECT& r, int param) : IControl(r, param) {}

void PolyphonyControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, "POLY"); }

}  // namespace zarvine
