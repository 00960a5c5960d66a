#include "ui/main/HideBottomPanelButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

HideBottomPanelButton::HideBottomPanelButton(const IRECT& r) : IControl(r) {}

void HideBottomPanelButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "HIDE KEYS"); }

}  // namespace zarvine
