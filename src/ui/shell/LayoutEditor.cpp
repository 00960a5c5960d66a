// The main window: what it consists of, and where everything stands.
#include <algorithm>

#include "framework/graphics/StockControls.h"
#include "plugin/Zarvine.h"
#include "ui/shell/BottomPanel.h"
#include "ui/shell/EditorPlugin.h"
#include "ui/shell/EditorStyles.h"
#include "ui/shell/IPopupMenuControl.h"

namespace zarvine {

// Runs when the editor opens, after every change of its size and of a panel. The first run makes
// the controls, from the back to the front; all runs place them.
void Zarvine::LayoutEditor(IGraphics& graphics) {
  gEditorPlugin = this;
  ConfigurePopupMenus(graphics);
  if (!editor.mainPanel) {
    editor.mainPanel = graphics.AttachControl(new IPanelControl({}, kWindowColour));
    BuildBottomPanel(*this, graphics);
    graphics.SetKeyHandlerFunc(
        [this](const IKeyPress& key, bool up) { return HandleEditorKey(key, up); });
  }

  panels.lastLayoutWidth = float(graphics.Width());
  editor.mainPanel->SetTargetAndDrawRECTs(graphics.Bounds());
  LayoutBottomPanel(*this, graphics);
  graphics.SetAllControlsDirty();
}

// Before every menu: its options don't outlive the one it was opened with.
void Zarvine::ConfigurePopupMenus(IGraphics& graphics) {
  const MenuStyle style = PopupMenuStyle();
  auto* menu = static_cast<IPopupMenuControl*>(graphics.GetPopupPresenter());
  if (!menu) {
    menu = new IPopupMenuControl(style.text);
    graphics.SetPopupPresenter(menu);
  }
  menu->style = style;
  const float top = GetTopPanelHeight() + 2;
  const float bottom = std::max(float(graphics.Height()) - GetBottomInset(), top + 50);
  menu->options = {.allowedArea = {8, top, float(graphics.Width()) - 8, bottom},
                   .allowedAreaSet = true};
}

}  // namespace zarvine
