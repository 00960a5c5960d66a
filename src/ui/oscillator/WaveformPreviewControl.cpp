#include "ui/oscillator/WaveformPreviewControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

WaveformPreviewControl::WaveformPreviewControl(const IRECT& r, int oscillator, int lfo)
    : IControl(r), mOscillator(oscillator), mLfo(lfo) {
  mIgnoreMouse = true;
}

void WaveformPreviewControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
