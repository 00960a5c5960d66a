#include "ui/oscillator/SoloButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

SoloButton::SoloButton(const IRECT& r, int oscillator) : IControl(r), mOscillator(oscillator) {}

void SoloButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "S"); }

}  // namespace zarvine
