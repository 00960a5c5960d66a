#pragma once

#include "fxedition/ui/block/BlockWidget.h"
#include "fxedition/ui/links/LinkGesture.h"
#include "ui/kit/LfoTabs.h"

namespace fxedition {

// Shows the pages of a block's LFOs; from their tabs they are linked and copied.
class LFOTabSelector : public BlockView {
 public:
  using BlockView::BlockView;

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void Draw(IGraphics& g) override;

 private:
  LfoTabs Tabs() const;

  LfoTabs::Place mHovered;
  LinkGesture mGesture;
};

}  // namespace fxedition
