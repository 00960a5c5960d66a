/*
 * A control that draws the text "UNFOCUS" through the shared plain look.
 */
#include "ui/main/UnfocusButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

UnfocusButton::UnfocusButton(const IRECT& r) : IControl(r) {}

void UnfocusButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "UNFOCUS"); }

}  // namespace zarvine
