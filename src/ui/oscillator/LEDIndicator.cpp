#include "ui/oscillator/LEDIndicator.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

LEDIndicator::LEDIndicator(const IRECT& r, int param) : IControl(r, param) {}

void LEDIndicator::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
