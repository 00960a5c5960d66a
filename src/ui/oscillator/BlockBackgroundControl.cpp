#include "ui/oscillator/BlockBackgroundControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

BlockBackgroundControl::BlockBackgroundControl(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {
  mIgnoreMouse = true;
}

void BlockBackgroundControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
