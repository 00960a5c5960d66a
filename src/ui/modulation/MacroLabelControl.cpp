#include "ui/modulation/MacroLabelControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

MacroLabelControl::MacroLabelControl(const IRECT& r, int macro) : IControl(r), mMacro(macro) {}

void MacroLabelControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, "MACRO"); }

}  // namespace zarvine
