#include "ui/main/CustomCornerResizer.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

CustomCornerResizer::CustomCornerResizer(const IRECT& r) : IControl(r) { mIgnoreMouse = true; }

void CustomCornerResizer::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
