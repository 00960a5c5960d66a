#include "ui/routing/OscRoutingOverlay.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

OscRoutingOverlay::OscRoutingOverlay(const IRECT& r) : IControl(r) { mIgnoreMouse = true; }

void OscRoutingOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
