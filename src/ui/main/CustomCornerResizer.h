#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// The handle in the corner of the window. The window takes its new size when it is let go; a double
// click gives it its usual one.
class CustomCornerResizer : public IControl {
 public:
  explicit CustomCornerResizer(const IRECT& r) : IControl(r) {}

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;

 private:
  void EndDrag();

  float mPressX = 0, mPressY = 0;
  float mWidth = 0, mHeight = 0;  // that the drag has reached; 0: it hasn't moved
};

}  // namespace zarvine
