#include "ui/main/ScaleMenuButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

ScaleMenuButton::ScaleMenuButton(const IRECT& r) : IControl(r) {}

void ScaleMenuButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "100%"); }

}  // namespace zarvine
