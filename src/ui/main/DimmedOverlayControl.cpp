#include "ui/main/DimmedOverlayControl.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

DimmedOverlayControl::DimmedOverlayControl(const IRECT& r, const IColor& colour)
    : IControl(r), mColour(colour) {}

void DimmedOverlayControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
