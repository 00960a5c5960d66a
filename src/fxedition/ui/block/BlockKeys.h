#pragma once

#include "fxedition/ui/block/BlockWidget.h"
#include "ui/kit/ArpGridView.h"
#include "ui/kit/HintSource.h"

namespace fxedition {

// What a block does with the keys: which notes reach it, and the steps that its arpeggiator makes
// of them.

class MiniKeyboardControl : public BlockWidget<IControl> {
 public:
  MiniKeyboardControl(const IRECT& r, int param) : BlockWidget(r, param) {}

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;

 private:
  int Mask() const;
};

class ArpGridControl : public BlockView, public HintSource {
 public:
  using BlockView::BlockView;

  void OnIdleTick() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  void Draw(IGraphics& g) override;
  std::optional<int> HintIdAt(float x, float y) const override;

 private:
  ArpGridView View() const { return {mRECT}; }
  ArpLanes ReadLanes() const;
  void WriteLanes(const ArpLanes& lanes);  // only what differs
  int PlayingStep() const;                 // -1: none

  ArpGridView::Cell mHovered;
  ArpGridHand mHand;
  int mShownStep = -1;
};

}  // namespace fxedition
