#pragma once

#include <functional>

#include "ui/kit/Toolkit.h"

namespace zarvine {

// Help mode: a ring on the dimmed window, to be dragged onto what shall be explained, and the X
// that ends it. As large on the screen at every scale.
class HelpRing : public IControl {
 public:
  HelpRing();

  std::function<void()> onMove, onClose;
  void ShowClose(bool show);  // the X; a hint has a button for it

  void Place(const IRECT& window);  // keeps the ring inside
  float X() const { return mX; }
  float Y() const { return mY; }
  // Where a box of this height finds room beside ring and label.
  void FindRoom(float height, float& top, float& bottom) const;

  void Draw(IGraphics& g) override;
  bool IsHit(float x, float y) const override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  void OnMouseOver(float x, float y, const IMouseMod& mod) override;
  void OnMouseOut() override;

 private:
  float Unit() const;
  IRECT Label() const;
  IRECT Close(float half) const;  // around the X; absent without one
  bool IsOnClose(float x, float y) const;
  void DrawClose(IGraphics& g) const;

  float mX = -1, mY = -1;        // -1: not placed yet
  float mGrabX = 0, mGrabY = 0;  // of the pointer from the ring's centre
  bool mIsDragged = false, mHasClose = true, mCloseHovered = false;
};

}  // namespace zarvine
