#include "ui/oscillator/LfoDisplay.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

LfoDisplay::LfoDisplay(const IRECT& r, int oscillator, int lfo)
    : IControl(r), mOscillator(oscillator), mLfo(lfo) {}

void LfoDisplay::Draw(IGraphics& g) { DrawPlainLook(g, *this, "LFO"); }

}  // namespace zarvine
