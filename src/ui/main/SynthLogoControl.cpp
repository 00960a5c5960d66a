/*
 * A control that draws the text "ZARVINE" through the shared plain look.
 */
#include "ui/main/SynthLogoControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

SynthLogoControl::SynthLogoControl(const IRECT& r) : IControl(r) {}

void SynthLogoControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, "ZARVINE"); }

}  // namespace zarvine
