#include "ui/main/TuneControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

TuneControl::TuneControl(const IRECT& r, int param) : IControl(r, param) {}

void TuneControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, "TUNE"); }

}  // namespace zarvine
