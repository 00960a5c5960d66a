#include "ui/oscillator/SamplerToggleButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

SamplerToggleButton::SamplerToggleButton(const IRECT& r, int param) : IControl(r, param) {}

void SamplerToggleButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
