#include "ui/oscillator/OscillatorDisplay.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

OscillatorDisplay::OscillatorDisplay(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {}

void OscillatorDisplay::Draw(IGraphics& g) { DrawPlainLook(g, *this, "WAVE"); }

}  // namespace zarvine
