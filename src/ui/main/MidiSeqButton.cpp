#include "ui/main/MidiSeqButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

MidiSeqButton::MidiSeqButton(const IRECT& r) : IControl(r) {}

void MidiSeqButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "MIDI SEQ"); }

}  // namespace zarvine
