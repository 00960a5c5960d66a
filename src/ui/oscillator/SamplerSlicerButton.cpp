#include "ui/oscillator/SamplerSlicerButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

SamplerSlicerButton::SamplerSlicerButton(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {}

void SamplerSlicerButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "/"); }

}  // namespace zarvine
