#include "ui/main/MobilePianoRollOverlay.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

MobilePianoRollOverlay::MobilePianoRollOverlay(const IRECT& r) : IControl(r) {}

void MobilePianoRollOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, "BIG KEYS"); }

}  // namespace zarvine
