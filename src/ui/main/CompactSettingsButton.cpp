#include "ui/main/CompactSettingsButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

CompactSettingsButton::CompactSettingsButton(const IRECT& r) : IControl(r) {}

void CompactSettingsButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "SET"); }

}  // namespace zarvine
