#include "ui/oscillator/ArpSourceControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

ArpSourceControl::ArpSourceControl(const IRECT& r, int oscillator, int source,
                                   const std::string& label)
    : IControl(r), mOscillator(oscillator), mSource(source), mLabel(label) {}

void ArpSourceControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, mLabel); }

}  // namespace zarvine
