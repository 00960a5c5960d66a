#include "ui/main/CompactSpectralButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

CompactSpectralButton::CompactSpectralButton(const IRECT& r) : IControl(r) {}

void CompactSpectralButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "SPEC"); }

}  // namespace zarvine
