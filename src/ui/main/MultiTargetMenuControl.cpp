#include "ui/main/MultiTargetMenuControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

MultiTargetMenuControl::MultiTargetMenuControl(const IRECT& r, int param) : IControl(r, param) {}

void MultiTargetMenuControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, "OUT"); }

}  // namespace zarvine
