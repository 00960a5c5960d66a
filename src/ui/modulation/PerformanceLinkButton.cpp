#include "ui/modulation/PerformanceLinkButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

PerformanceLinkButton::PerformanceLinkButton(const IRECT& r) : IControl(r) {}

void PerformanceLinkButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "SOURCES"); }

}  // namespace zarvine
