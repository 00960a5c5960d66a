#include "ui/routing/FXScrollbarsDrawer.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

FXScrollbarsDrawer::FXScrollbarsDrawer(const IRECT& r) : IControl(r) {}

void FXScrollbarsDrawer::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
