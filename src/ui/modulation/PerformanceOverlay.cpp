#include "ui/modulation/PerformanceOverlay.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

PerformanceOverlay::PerformanceOverlay(const IRECT& r) : IControl(r) {}

void PerformanceOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, "PERFORMANCE"); }

}  // namespace zarvine
