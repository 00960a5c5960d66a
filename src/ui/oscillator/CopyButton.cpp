#include "ui/oscillator/CopyButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

CopyButton::CopyButton(const IRECT& r, int oscillator, int mode, int lfo)
    : IControl(r), mOscillator(oscillator), mMode(mode), mLfo(lfo) {}

void CopyButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "C"); }

}  // namespace zarvine
