#include "ui/oscillator/ImageWaveformTab.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

ImageWaveformTab::ImageWaveformTab(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {}

void ImageWaveformTab::Draw(IGraphics& g) { DrawPlainLook(g, *this, "I"); }

}  // namespace zarvine
