// Pedals that are dragged over the board.
#include <algorithm>
#include <cmath>

#include "engine/fx/FxStageEdits.h"
#include "plugin/Zarvine.h"
#include "ui/routing/FXOverlay.h"
#include "ui/routing/FXPedalBody.h"
#include "ui/shell/Editor.h"

namespace zarvine {

void FXOverlay::UpdatePedalDrag(const FXPedalBody& body, float x, float y) {
  if (mDragged != &body) {
    mDragged = &body;
    mDrop = {};
    LayoutPedals();
  }
  mDragX = x;
  mDragY = y;
  mScroll.FollowDrag(mRECT, x, y);
  Animate();
  FindDrop();
}

void FXOverlay::FindDrop() {
  PedalPlace place;  // none over the drawer: a chip that is put back stays there
  if (mDragY < CardArea().B) {
    place = mColumns.FollowDrag(mDragged->Node(), mDrop, mDragX + mScroll.x.Whole(),
                                mDragY + mScroll.y.Whole());
  }
  if (place == mDrop) return;
  mDrop = place;
  LayoutPedals();
}

void FXOverlay::CancelDrag() {
  mDragged = nullptr;
  mDrop = {};
  mScroll.EndDrag();
}

void FXOverlay::DropPedal(const FXPedalBody& body, float x, float y) {
  UpdatePedalDrag(body, x, y);
  const FxChainStages stages = mColumns.With(body.Node(), mDrop);
  CancelDrag();
  if (stages != mColumns.stages) PluginOf(*this).ArrangePedals(stages);
  LayoutPedals();
}

void FXOverlay::RemovePedalFromChain(FxNodeId node) {
  PluginOf(*this).ArrangePedals(RemovePedal(mColumns.stages, node));
  LayoutPedals();
}

}  // namespace zarvine
