#include "ui/main/NoteHighlightButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

NoteHighlightButton::NoteHighlightButton(const IRECT& r, int oscillator)
    : IControl(r), mOscillator(oscillator) {}

void NoteHighlightButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "NOTES"); }

}  // namespace zarvine
