#include "ui/main/LevelMeterControl.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

LevelMeterControl::LevelMeterControl(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {}

void LevelMeterControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
