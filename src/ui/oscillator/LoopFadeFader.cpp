#include "ui/oscillator/LoopFadeFader.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

LoopFadeFader::LoopFadeFader(const IRECT& r, int param, const IColor& colour)
    : IControl(r, param), mColour(colour) {
  mIgnoreMouse = true;
}

void LoopFadeFader::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
