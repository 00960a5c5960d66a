#include "ui/oscillator/LFONoiseSeedButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

LFONoiseSeedButton::LFONoiseSeedButton(const IRECT& r, int oscillator, int lfo)
    : IControl(r), mOscillator(oscillator), mLfo(lfo) {}

void LFONoiseSeedButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "?"); }

}  // namespace zarvine
