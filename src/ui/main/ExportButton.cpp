#include "ui/main/ExportButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

ExportButton::ExportButton(const IRECT& r) : IControl(r) {}

void ExportButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "REC"); }

}  // namespace zarvine
