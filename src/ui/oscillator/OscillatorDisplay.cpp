#include "ui/oscillator/OscillatorDisplay.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

OscillatorDisplay::OscillatorDisplay(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {
  mIgnoreMouse = true;
}

void OscillatorDisplay::Draw(IGraphics& g) { DrawPlainLook(g, *this, "WAVE"); }

}  // namespace zarvine
