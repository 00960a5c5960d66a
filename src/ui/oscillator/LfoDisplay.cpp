#include "ui/oscillator/LfoDisplay.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

LfoDisplay::LfoDisplay(const IRECT& r, int oscillator, int lfo)
    : IControl(r), mOscillator(oscillator), mLfo(lfo) {
  mIgnoreMouse = true;
}

void LfoDisplay::Draw(IGraphics& g) { DrawPlainLook(g, *this, "LFO"); }

}  // namespace zarvine
