#include "ui/routing/FXScrollbarsDrawer.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

FXScrollbarsDrawer::FXScrollbarsDrawer(const IRECT& r) : IControl(r) { mIgnoreMouse = true; }

void FXScrollbarsDrawer::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
