#include "ui/oscillator/HighlightControl.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

HighlightControl::HighlightControl(const IRECT& r, int oscillator, int blockSection)
    : IControl(r), mOscillator(oscillator), mBlockSection(blockSection) {}

void HighlightControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
