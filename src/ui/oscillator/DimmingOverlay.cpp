#include "ui/oscillator/DimmingOverlay.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

DimmingOverlay::DimmingOverlay(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {
  mIgnoreMouse = true;
}

void DimmingOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
