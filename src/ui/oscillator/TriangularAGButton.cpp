#include "ui/oscillator/TriangularAGButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

TriangularAGButton::TriangularAGButton(const IRECT& r, int param) : IControl(r, param) {}

void TriangularAGButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "AG"); }

}  // namespace zarvine
