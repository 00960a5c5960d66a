#include "ui/oscillator/ArpGridControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

ArpGridControl::ArpGridControl(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {}

void ArpGridControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, "STEPS"); }

}  // namespace zarvine
