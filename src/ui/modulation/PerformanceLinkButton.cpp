/*
 * Opens and closes the performance panel, and is coloured by whether that is open. Pressing and
 * drawing both ask the panel itself, so the button can't disagree with it when something else
 * hides the panel.
 */
#include "ui/modulation/PerformanceLinkButton.h"

#include "ui/modulation/PanelButton.h"
#include "ui/modulation/PerformanceOverlay.h"
#include "ui/shell/Editor.h"

namespace zarvine {

PerformanceLinkButton::PerformanceLinkButton(const IRECT& r) : IControl(r) {
  mDblAsSingleClick = true;
}

void PerformanceLinkButton::OnMouseDown(float, float, const IMouseMod&) {
  Editor& editor = EditorOf(*this);
  editor.ShowPanel(editor.performanceOverlay, editor.performanceOverlay->IsHidden());
}

void PerformanceLinkButton::Draw(IGraphics& g) {
  constexpr PanelButtonColours kColours{
      {240, 0, 140, 190}, {255, 0, 180, 230}, {255, 80, 210, 255}, {255, 120, 240, 255}};
  DrawPanelButton(g, *this, !EditorOf(*this).performanceOverlay->IsHidden(), kColours,
                  {"MORE LINKS", "M.LINKS", "M.LKS"});
}

}  // namespace zarvine
