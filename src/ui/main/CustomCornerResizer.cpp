#include "ui/main/CustomCornerResizer.h"

#include "ui/shell/PlainLook.h"

namespace zarvine {

CustomCornerResizer::CustomCornerResizer(const IRECT& r) : IControl(r) {}

void CustomCornerResizer::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
