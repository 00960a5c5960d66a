#include "ui/oscillator/BlockBackgroundControl.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

BlockBackgroundControl::BlockBackgroundControl(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {}

void BlockBackgroundControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
