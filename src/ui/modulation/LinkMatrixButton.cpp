/*
 * Toggles the link matrix and lights up while it is shown, reading the overlay's own hidden state
 * for both instead of keeping a flag.
 */
#include "ui/modulation/LinkMatrixButton.h"

#include "ui/modulation/LinkMatrixOverlay.h"
#include "ui/modulation/PanelButton.h"
#include "ui/shell/Editor.h"

namespace zarvine {

// The second press of a quick pair arrives as an ordinary OnMouseDown, so it toggles too.
LinkMatrixButton::LinkMatrixButton(const IRECT& r) : IControl(r) { mDblAsSingleClick = true; }

void LinkMatrixButton::OnMouseDown(float, float, const IMouseMod&) {
  Editor& editor = EditorOf(*this);
  const bool show = editor.linkMatrixOverlay->IsHidden();
  editor.CancelLinkMode();
  editor.ShowOverlay(editor.linkMatrixOverlay, show);
}

void LinkMatrixButton::Draw(IGraphics& g) {
  constexpr PanelButtonColours kColours{
      {240, 60, 40, 95}, {255, 83, 52, 131}, {255, 180, 50, 255}, {255, 230, 140, 255}};
  DrawPanelButton(g, *this, !EditorOf(*this).linkMatrixOverlay->IsHidden(), kColours,
                  {"LINK MATRIX", "MATRIX", "LINK"});
}

}  // namespace zarvine
