#include "ui/oscillator/WaveformMirrorButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

WaveformMirrorButton::WaveformMirrorButton(const IRECT& r, int oscillator, int lfo)
    : IControl(r), mOscillator(oscillator), mLfo(lfo) {}

void WaveformMirrorButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "<"); }

}  // namespace zarvine
