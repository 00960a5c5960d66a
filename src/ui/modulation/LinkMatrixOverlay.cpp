#include "ui/modulation/LinkMatrixOverlay.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

LinkMatrixOverlay::LinkMatrixOverlay(const IRECT& r) : IControl(r) {}

void LinkMatrixOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, "LINK MATRIX"); }

}  // namespace zarvine
