#include "ui/oscillator/LEDIndicator.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

LEDIndicator::LEDIndicator(const IRECT& r, int param) : IControl(r, param) { mIgnoreMouse = true; }

void LEDIndicator::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
