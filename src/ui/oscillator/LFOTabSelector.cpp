#include "ui/oscillator/LFOTabSelector.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

LFOTabSelector::LFOTabSelector(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {}

void LFOTabSelector::Draw(IGraphics& g) { DrawPlainLook(g, *this, "1 2 3 4"); }

}  // namespace zarvine
