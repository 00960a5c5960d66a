/*
 * A control that draws the text "TOP" through the shared plain look.
 */
#include "ui/main/ShowTopPanelButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

ShowTopPanelButton::ShowTopPanelButton(const IRECT& r) : IControl(r) {}

void ShowTopPanelButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "TOP"); }

}  // namespace zarvine
