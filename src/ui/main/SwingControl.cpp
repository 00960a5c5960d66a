#include "ui/main/SwingControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

SwingControl::SwingControl(const IRECT& r, int param) : IControl(r, param) {}

void SwingControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, "SWING"); }

}  // namespace zarvine
