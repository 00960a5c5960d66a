/*
 * Opens menus for controls, either at a given place or across the area of the blocks, and tells
 * whether an overlay is in the way. Both ways of opening first reset the shared menu presenter,
 * then set their own options on it, then open the menu; without an editor window they do nothing.
 */
#include "ui/shell/Popups.h"

#include <algorithm>

#include "persistence/PanelState.h"
#include "plugin/Zarvine.h"
#include "ui/kit/IPopupMenuControl.h"
#include "ui/shell/Editor.h"

namespace zarvine {

void ShowPopupMenuForControl(IControl& control, IPopupMenu& menu, const IRECT& r, int columns) {
  IGraphics* graphics = control.GetUI();
  if (!graphics) return;
  // Must precede the options: it makes the presenter if there is none and resets what the last
  // menu left, so columns set earlier would be lost.
  EditorOf(control).ConfigurePopupMenus();
  static_cast<IPopupMenuControl*>(graphics->GetPopupPresenter())->options.columns = columns;
  graphics->CreatePopupMenu(&control, menu, r);
}

void ShowWidePopupMenu(IControl& control, IPopupMenu& menu) {
  IGraphics* graphics = control.GetUI();
  if (!graphics) return;
  Editor& editor = EditorOf(control);
  editor.ConfigurePopupMenus();
  constexpr float kLeastHeight = 180, kColumn = 280;
  constexpr int kMostColumns = 4;
  IRECT area = editor.scrollBackground->mRECT.Intersect(graphics->Bounds());
  // The strip's background may lie outside the window; then the area between the panels serves.
  if (area.Width() <= 1 || area.Height() <= 1) area = editor.Areas().panels;
  // Too low an area is extended down over the bottom panel, if the window has the height for it.
  if (area.Height() < kLeastHeight && graphics->Bounds().B - area.T >= kLeastHeight) {
    area.B = graphics->Bounds().B;
  }
  MenuOptions& options = static_cast<IPopupMenuControl*>(graphics->GetPopupPresenter())->options;
  options.allowedArea = area;
  options.fillAllowedArea = true;
  // One column per 280 units, but no more than entries or four: 1000 units give 3, and 200 still
  // give 1.
  options.columns =
      std::max(1, std::min({menu.Count(), kMostColumns, int(area.Width() / kColumn)}));
  graphics->CreatePopupMenu(&control, menu, {area.L, area.T, area.L, area.T});
}

bool IsModalOverlayOpen(const IControl& control) {
  const Editor& editor = EditorOf(control);
  return editor.plugin.panels.bigKeysMode ||
         std::any_of(editor.overlays.begin(), editor.overlays.end(),
                     [](const Overlay* overlay) { return !overlay->IsHidden(); });
}

}  // namespace zarvine
