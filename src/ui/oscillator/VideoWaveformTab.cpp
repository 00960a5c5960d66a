#include "ui/oscillator/VideoWaveformTab.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

VideoWaveformTab::VideoWaveformTab(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {}

void VideoWaveformTab::Draw(IGraphics& g) { DrawPlainLook(g, *this, "V"); }

}  // namespace zarvine
