#include "ui/main/AnnouncerOverlay.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

AnnouncerOverlay::AnnouncerOverlay(const IRECT& r) : IControl(r) {}

void AnnouncerOverlay::Draw(IGraphics& g) { DrawPlainLook(g, *this, "NEWS"); }

}  // namespace zarvine
