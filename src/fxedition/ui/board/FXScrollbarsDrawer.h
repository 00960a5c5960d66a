#pragma once

#include "fxedition/ui/Toolkit.h"
#include "fxedition/ui/board/FXOverlay.h"

namespace fxedition {

// The layer above all cards of the pedal board: the tray, from which pedals are dragged onto the
// board, and the scroll bars.
class FXScrollbarsDrawer : public IControl {
 public:
  explicit FXScrollbarsDrawer(FXOverlay& board);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;

 private:
  // A bar moves one of the board's scrolls.
  enum Bar { kNoBar, kVertical, kHorizontal, kTray };
  GlidingOffset& ScrollOf(Bar bar) const;
  IRECT Track(Bar bar) const;  // absent while there is nothing to scroll
  IRECT Thumb(Bar bar) const;
  Bar BarAt(float x, float y) const;

  IRECT Strip(const FXOverlay::Card& card) const;  // what is seen of it in the tray
  int PedalAt(float x, float y) const;             // in the tray; -1 none

  FXOverlay& mBoard;
  Bar mHeld = kNoBar, mHoveredBar = kNoBar;
  float mGrab = 0;  // from the start of the thumb
  int mHovered = -1;
};

}  // namespace fxedition
