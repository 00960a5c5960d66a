// What the window consists of.
#include "fxedition/ui/Editor.h"

#include "framework/graphics/StockControls.h"
#include "fxedition/plugin/ZarvineFX.h"
#include "fxedition/ui/WindowFrame.h"
#include "fxedition/ui/topbar/TopBar.h"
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
  topBar = Add<TopBar>();
  frame = Add<WindowFrame>();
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

bool Editor::IsCovered() const { return frame->IsOpen(); }

void Editor::ShowMenu(IControl& owner, IPopupMenu& menu, const IRECT& anchor, int columns) {
  ConfigurePopupMenus(graphics, graphics.Bounds().Grow(-8)).options.columns = columns;
  graphics.CreatePopupMenu(&owner, menu, anchor);
}

}  // namespace fxedition
