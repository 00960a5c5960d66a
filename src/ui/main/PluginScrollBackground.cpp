#include "ui/main/PluginScrollBackground.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

PluginScrollBackground::PluginScrollBackground(const IRECT& r) : IControl(r) {}

void PluginScrollBackground::Draw(IGraphics& g) { DrawPlainLook(g, *this, ""); }

}  // namespace zarvine
