#include "ui/main/ParamHistoryButton.h"

#include <algorithm>

#include "persistence/History.h"
#include "plugin/Zarvine.h"
#include "ui/shell/Editor.h"

namespace zarvine {

void ParamHistoryButton::OnMouseDown(float, float, const IMouseMod&) {
  Zarvine& plugin = PluginOf(*this);
  mRedo ? plugin.history.Redo() : plugin.history.Undo();
  SetDirty(false);
}

void ParamHistoryButton::Draw(IGraphics& g) {
  const Zarvine& plugin = PluginOf(*this);
  const bool enabled = mRedo ? plugin.history.CanRedo() : plugin.history.CanUndo();
  const ButtonColours disabled{{140, 25, 25, 25}, {100, 70, 70, 70}, {120, 120, 120, 120}};
  const ButtonColours colours = enabled ? CompactButtonPalette(false, mMouseIsOver) : disabled;
  DrawCompactButtonFrame(g, mRECT, colours.fill, colours.outline, kButtonOutline);
  const float size = 0.26f * std::min(mRECT.Width(), mRECT.Height());
  const float x = mRECT.CentreX(), y = mRECT.CentreY(), way = mRedo ? size : -size;
  g.FillTriangle(colours.content, x + way, y, x - 0.55f * way, y - size, x - 0.55f * way, y + size);
}

}  // namespace zarvine
