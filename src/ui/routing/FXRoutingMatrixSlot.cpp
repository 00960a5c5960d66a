#include "ui/routing/FXRoutingMatrixSlot.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

FXRoutingMatrixSlot::FXRoutingMatrixSlot(const IRECT& r, int param, int oscillator)
    : IControl(r, param), mOscillator(oscillator) {}

void FXRoutingMatrixSlot::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
