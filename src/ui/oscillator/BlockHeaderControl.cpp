#include "ui/oscillator/BlockHeaderControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

BlockHeaderControl::BlockHeaderControl(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {
  mIgnoreMouse = true;
}

void BlockHeaderControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
