#include "ui/main/ParamHistoryButton.h"

#include <algorithm>

#include "plugin/Zarvine.h"
#include "ui/kit/CompactButton.h"
#include "ui/shell/Editor.h"

namespace zarvine {

ParamHistoryButton::ParamHistoryButton(const IRECT& r, bool redo) : IControl(r), mRedo(redo) {
  mDblAsSingleClick = true;
}

void ParamHistoryButton::OnMouseDown(float, float, const IMouseMod&) {
  Zarvine& plugin = PluginOf(*this);
  mRedo ? plugin.Redo() : plugin.Undo();
  SetDirty(false);
}

void ParamHistoryButton::Draw(IGraphics& g) {
  const Zarvine& plugin = PluginOf(*this);
  const bool enabled = mRedo ? plugin.CanRedo() : plugin.CanUndo();
  IColor fill{140, 25, 25, 25}, outline{100, 70, 70, 70}, arrow{120, 120, 120, 120};
  if (enabled) {
    fill = mMouseIsOver ? IColor{230, 65, 65, 65} : IColor{190, 42, 42, 42};
    outline = mMouseIsOver ? IColor{255, 0, 170, 220} : IColor{195, 185, 185, 185};
    arrow = mMouseIsOver ? IColor{255, 255, 255, 255} : IColor{255, 220, 220, 220};
  }
  DrawCompactButtonFrame(g, mRECT, fill, outline, 1.2f);
  const float size = 0.26f * std::min(mRECT.Width(), mRECT.Height());
  const float x = mRECT.CentreX(), y = mRECT.CentreY(), way = mRedo ? size : -size;
  g.FillTriangle(arrow, x + way, y, x - 0.55f * way, y - size, x - 0.55f * way, y + size);
}

}  // namespace zarvine
