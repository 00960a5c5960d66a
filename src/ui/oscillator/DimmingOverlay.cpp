#include "ui/oscillator/DimmingOverlay.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

DimmingOverlay::DimmingOverlay(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {}

void DimmingOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
