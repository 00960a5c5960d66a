#include "ui/main/HoldControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

HoldControl::HoldControl(const IRECT& r) : IControl(r) {}

void HoldControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, "HOLD"); }

}  // namespace zarvine
