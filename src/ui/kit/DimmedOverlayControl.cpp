#include "ui/kit/DimmedOverlayControl.h"

namespace zarvine {

DimmedOverlayControl::DimmedOverlayControl(const IRECT& r, const IColor& colour)
    : IControl(r), mColour(colour) {
  mIgnoreMouse = true;
}

void DimmedOverlayControl::Draw(IGraphics& g) { g.FillRect(mColour, mRECT); }

}  // namespace zarvine
