#include "ui/main/NewsButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

NewsButton::NewsButton(const IRECT& r) : IControl(r) {}

void NewsButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "NEWS"); }

}  // namespace zarvine
