#include "ui/oscillator/HighlightControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

HighlightControl::HighlightControl(const IRECT& r, int oscillator, int blockSection)
    : IControl(r), mOscillator(oscillator), mBlockSection(blockSection) {
  mIgnoreMouse = true;
}

void HighlightControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
