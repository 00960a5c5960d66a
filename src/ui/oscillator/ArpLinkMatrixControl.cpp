#include "ui/oscillator/ArpLinkMatrixControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

ArpLinkMatrixControl::ArpLinkMatrixControl(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {}

void ArpLinkMatrixControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, "LINK"); }

}  // namespace zarvine
