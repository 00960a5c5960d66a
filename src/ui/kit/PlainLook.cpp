#include "ui/kit/PlainLook.h"

#include "framework/core/IParam.h"
#include "ui/kit/EditorStyles.h"

namespace zarvine {

void DrawPlainLook(IGraphics& g, const IControl& control, const std::string& label) {
  if (label.empty()) return;
  const IRECT& r = control.mRECT;
  g.FillRoundRect(kPanelColour, r, 3);
  g.DrawRoundRect(kGreyColour, r, 3, 1);
  std::string text = label;
  if (control.SlotCount() > 0 && control.GetParam()) text += " " + control.GetParam()->Display();
  const float size = std::min(12.0f, r.Height());
  g.DrawText({.size = size, .colour = IColor::Opaque(200, 200, 200)}, text, r);
}

}  // namespace zarvine
