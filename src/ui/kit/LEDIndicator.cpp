/*
 * Paints a lamp from the parameter's plain value, rounded to a whole number: lit above 0, in
 * another colour at 2. Without a parameter it is lit when the control's own value exceeds 0.5.
 */
#include "ui/kit/LEDIndicator.h"

#include <cmath>

#include "framework/core/IParam.h"
#include "ui/kit/BlockButtons.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

LEDIndicator::LEDIndicator(const IRECT& r, int param) : IControl(r, param) { mIgnoreMouse = true; }

void LEDIndicator::Draw(IGraphics& g) {
  const IParam* param = GetParam();
  const long state = param ? std::lround(param->Plain(GetValue())) : long(GetValue() > 0.5);
  // Some switches have two ways of being on.
  DrawLamp(g, mRECT, state == 2 ? IColor::Opaque(201, 184, 255) : kLedOnColour, state > 0);
}

}  // namespace zarvine
