#include "ui/main/PresetDisplayControl.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

PresetDisplayControl::PresetDisplayControl(const IRECT& r) : IControl(r) {}

void PresetDisplayControl::Draw(IGraphics& g) { DrawPlainLook(g, *this, "PRESET"); }

}  // namespace zarvine
