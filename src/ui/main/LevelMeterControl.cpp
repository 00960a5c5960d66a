#include "ui/main/LevelMeterControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

LevelMeterControl::LevelMeterControl(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {
  mIgnoreMouse = true;
}

void LevelMeterControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
