#include "ui/oscillator/ParamRecordButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

ParamRecordButton::ParamRecordButton(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {}

void ParamRecordButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "R"); }

}  // namespace zarvine
