#include "ui/main/KeySplitOverlay.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

KeySplitOverlay::KeySplitOverlay(const IRECT& r) : IControl(r) {}

void KeySplitOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
