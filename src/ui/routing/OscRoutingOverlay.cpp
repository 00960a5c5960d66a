#include "ui/routing/OscRoutingOverlay.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

OscRoutingOverlay::OscRoutingOverlay(const IRECT& r) : IControl(r) {}

void OscRoutingOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
