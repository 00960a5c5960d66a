#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class FXOverlay;
class FXPedalBody;

// The layer above all cards of the pedal board: the chips in the drawer, scroll bars and the close
// button. It draws nothing by itself and hands the pointer on to the chip or the board.
class FXScrollbarsDrawer : public IControl {
 public:
  explicit FXScrollbarsDrawer(const IRECT& r);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override { OnMouseDown(x, y, mod); }
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool IsHit(float x, float y) const override;
  bool IsScrollHit(float x, float y) const override { return IsHit(x, y); }
  void Draw(IGraphics& g) override;

 private:
  FXOverlay& Board() const;
  IControl& Pressed() const;

  FXPedalBody* mPressedChip = nullptr;
  FXPedalBody* mHoveredChip = nullptr;
};

}  // namespace zarvine
