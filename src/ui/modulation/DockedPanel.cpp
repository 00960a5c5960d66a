/*
 * Draws the band and works its close cross. Pressing, hovering and painting all ask CloseBox, so
 * the spot that reacts is the one that lights up. Closing goes through the editor's ShowPanel
 * instead of hiding the control here.
 */
#include "ui/modulation/DockedPanel.h"

#include "ui/kit/EditorStyles.h"
#include "ui/shell/Editor.h"

namespace zarvine {

void DockedPanel::PlaceInside(IControl& control, const IRECT& r) {
  // Both rectangles count: a control whose drawn area already fits may still have another target
  // area.
  if (control.mRECT != r || control.mTargetRECT != r) control.SetTargetAndDrawRECTs(r);
}

void DockedPanel::OnMouseDown(float x, float y, const IMouseMod&) {
  if (CloseBox().Contains(x, y)) EditorOf(*this).ShowPanel(this, false);
}

void DockedPanel::OnMouseOver(float x, float y, const IMouseMod& mod) {
  IControl::OnMouseOver(x, y, mod);
  const bool over = CloseBox().Contains(x, y);
  if (over == mCloseHovered) return;
  mCloseHovered = over;
  // Reached only when the hover state flips, so moves within the box ask for no new frame.
  SetDirty(false);
}

void DockedPanel::OnMouseOut() {
  IControl::OnMouseOut();
  mCloseHovered = false;
}

void DockedPanel::Draw(IGraphics& g) {
  constexpr IColor kFill{255, 24, 28, 42}, kLine{255, 50, 60, 85};
  g.FillRect(kFill, mRECT);
  g.FillRect(kLine, {mRECT.L, mRECT.T, mRECT.R, mRECT.T + 1});
  g.FillRect(kLine, {mRECT.L, mRECT.B - 1, mRECT.R, mRECT.B});
  const IRECT box = CloseBox();
  if (mCloseHovered) g.FillRoundRect({255, 55, 65, 85}, box, 3);
  const IColor cross = mCloseHovered ? kWhite : IColor{180, 160, 175, 195};
  const float x = box.CentreX(), y = box.CentreY(), arm = 4;
  g.DrawLine(cross, x - arm, y - arm, x + arm, y + arm, 1.5f);
  g.DrawLine(cross, x - arm, y + arm, x + arm, y - arm, 1.5f);
}

}  // namespace zarvine
