#include "ui/oscillator/WaveformPencilButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

WaveformPencilButton::WaveformPencilButton(const IRECT& r, int oscillator, int lfo, int mode)
    : IControl(r), mOscillator(oscillator), mLfo(lfo), mMode(mode) {}

void WaveformPencilButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "E"); }

}  // namespace zarvine
