#include "ui/main/TempoCombinedControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

TempoCombinedControl::TempoCombinedControl(const IRECT& r) : IControl(r) {}

void TempoCombinedControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, "TEMPO"); }

}  // namespace zarvine
