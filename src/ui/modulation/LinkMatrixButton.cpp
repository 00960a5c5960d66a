#include "ui/modulation/LinkMatrixButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

LinkMatrixButton::LinkMatrixButton(const IRECT& r) : IControl(r) {}

void LinkMatrixButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "LINK MATRIX"); }

}  // namespace zarvine
