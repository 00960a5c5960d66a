#include "ui/routing/RoutingMatrixOverlay.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

RoutingMatrixOverlay::RoutingMatrixOverlay(const IRECT& r) : IControl(r) {}

void RoutingMatrixOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, "ROUTING"); }

}  // namespace zarvine
