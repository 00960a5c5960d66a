#include "ui/oscillator/LFOContainer.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

LFOContainer::LFOContainer(const IRECT& r, int oscillator) : IControl(r), mOscillator(oscillator) {
  mIgnoreMouse = true;
}

void LFOContainer::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
