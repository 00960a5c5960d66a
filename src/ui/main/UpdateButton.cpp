/*
 * A control that draws the text "UPDATE" through the shared plain look.
 */
#include "ui/main/UpdateButton.h"

#include "ui/kit/PlainLook.h"

namespace zarvine {

UpdateButton::UpdateButton(const IRECT& r) : IControl(r) {}

void UpdateButton::Draw(IGraphics& g) { DrawPlainLook(g, *this, "UPDATE"); }

}  // namespace zarvine
