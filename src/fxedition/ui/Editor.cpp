// What the window consists of.
#include "fxedition/ui/Editor.h"

#include "framework/graphics/StockControls.h"
#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/ui/WindowFrame.h"
#include "fxedition/ui/block/BlocksPanel.h"
#include "fxedition/ui/board/PedalBoard.h"
#include "fxedition/ui/links/Links.h"
#include "fxedition/ui/topbar/TopBar.h"
#include "fxedition/ui/topbar/TopKnobs.h"
#include "ui/kit/EditorStyles.h"
#include "ui/kit/IPopupMenuControl.h"

namespace fxedition {

Editor::Editor(ZarvineFX& effects, IGraphics& context) : plugin(effects), graphics(context) {}
Editor::~Editor() = default;

ZarvineFX& PluginOf(const IControl& control) {
  return static_cast<ZarvineFX&>(*control.GetDelegate());
}
Editor& EditorOf(const IControl& control) { return *PluginOf(control).editor; }

void Editor::Build() {
  mGround = graphics.AttachControl(new IPanelControl({}, kWindowColour));
  blocks = Add<BlocksPanel>();
  board = Add<PedalBoard>();
  topBar = Add<TopBar>();
  Add<TopKnobs>();
  links = Add<Links>();
  frame = Add<WindowFrame>();
  for (const auto& section : mSections) section->Build();
}

void Editor::Layout() {
  if (!mGround) Build();
  mGround->SetTargetAndDrawRECTs(graphics.Bounds());
  for (const auto& section : mSections) section->Layout();
  RedrawAll();
}

IRECT Editor::Content() const {
  const IRECT window = graphics.Bounds();
  return {window.L, kTopBarHeight, window.R, window.B};
}

void Editor::ShowBoard(bool show) {
  if (std::exchange(mShowsBoard, show) != show) Layout();
}

void Editor::ScrollContent(float x, float y, const IMouseMod& mod, float notches) {
  IsBoardShown() ? board->OnWheel(x, y, mod, notches) : blocks->OnWheel(x, y, mod, notches);
}

void Editor::ShowMenu(IControl& owner, IPopupMenu& menu, const IRECT& anchor, int columns) {
  if (links->mode.IsPicking()) links->EndLinkDrag();
  ConfigurePopupMenus(graphics, graphics.Bounds().Grow(-8)).options.columns = columns;
  graphics.CreatePopupMenu(&owner, menu, anchor);
}

}  // namespace fxedition
