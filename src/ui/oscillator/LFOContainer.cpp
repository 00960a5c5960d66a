#include "ui/oscillator/LFOContainer.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

LFOContainer::LFOContainer(const IRECT& r, int oscillator) : IControl(r), mOscillator(oscillator) {}

void LFOContainer::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
