#include "ui/main/DimmedOverlayControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

DimmedOverlayControl::DimmedOverlayControl(const IRECT& r, const IColor& colour)
    : IControl(r), mColour(colour) {
  mIgnoreMouse = true;
}

void DimmedOverlayControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
