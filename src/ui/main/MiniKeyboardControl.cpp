#include "ui/main/MiniKeyboardControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

MiniKeyboardControl::MiniKeyboardControl(const IRECT& r, int param) : IControl(r, param) {}

void MiniKeyboardControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, "C .. B"); }

}  // namespace zarvine
