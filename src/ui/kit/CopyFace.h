#pragma once

#include "engine/OscillatorPart.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// How the copies of a block's parts look. `copied` is what waits to be pasted.

// The button that copies a part, or pastes one of its kind.
void DrawCopyFace(IGraphics& g, const IRECT& r, const OscillatorPart& part,
                  const OscillatorPart& copied, bool hovered);

// The frame of a whole section: it is green while its button pastes, or that of one of its LFOs.
void DrawPasteFrame(IGraphics& g, const IRECT& r, const OscillatorPart& section,
                    const OscillatorPart& copied);

}  // namespace zarvine
