#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// The keys of one octave that stand for a mask of notes: bit 0 is C.

IVStyle NoteKnobStyle();
IRECT NoteKnobPlace(const IRECT& r, int note);  // the knob that tunes it, above its key

int OctaveKeyAt(const IRECT& r, float x, float y);  // the note, -1 none
// Keys in `mask` are open; of these, the ones in `sounding` are lit.
void DrawOctaveKeys(IGraphics& g, const IRECT& r, int mask, int sounding = 0);

}  // namespace zarvine
