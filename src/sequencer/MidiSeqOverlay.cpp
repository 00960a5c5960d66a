#include "sequencer/MidiSeqOverlay.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

SequencerView* MakeSequencerView(const IRECT& r) { return new MidiSeqOverlay(r); }

MidiSeqOverlay::MidiSeqOverlay(const IRECT& r) : SequencerView(r) {}

void MidiSeqOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, "ARRANGEMENT"); }

}  // namespace zarvine
