#include "ui/oscillator/BlockHeaderControl.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

BlockHeaderControl::BlockHeaderControl(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {}

void BlockHeaderControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
