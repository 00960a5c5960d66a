#include "ui/main/KeySplitOverlay.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

KeySplitOverlay::KeySplitOverlay(const IRECT& r) : IControl(r) { mIgnoreMouse = true; }

void KeySplitOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
