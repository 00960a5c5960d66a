#include "ui/kit/ScaleMenuButton.h"

#include "ui/kit/WindowSnap.h"

namespace zarvine {

bool ScaleMenuButton::IsHit(float x, float y) const {
  return CompactButton::IsHit(x, y) && !mActions.isCovered();
}

void ScaleMenuButton::OnMouseDown(float, float, const IMouseMod&) {
  FillScaleMenu(mMenu, mScales, GetUI()->DrawScale());
  mActions.showMenu(*this, mMenu, mRECT);
}

void ScaleMenuButton::OnPopupMenuSelection(IPopupMenu* menu) {
  if (menu && menu->ChosenIndex() >= 0) mActions.choose(mScales[size_t(menu->ChosenIndex())]);
}

void ScaleMenuButton::Draw(IGraphics& g) {
  if (mActions.isCovered()) return;
  DrawFlatButton(
      g, mRECT, std::to_string(ScalePercent(g.DrawScale())) + "%",
      {IColor::Opaque(40, 40, 40), IColor::Opaque(100, 100, 100), IColor::Opaque(200, 200, 200)});
}

}  // namespace zarvine
