#pragma once

#include <functional>

#include "ui/kit/DebugOverlay.h"

namespace zarvine {

// The handle in the corner of the window. The window takes its new size when it is let go; a double
// click gives it its usual one (`restore`). `press` is what else a press ends.
class CustomCornerResizer : public IControl {
 public:
  using Resize = std::function<void(float width, float height)>;  // in layout units
  CustomCornerResizer(const IRECT& r, DebugOverlay& readout, Resize resize,
                      std::function<void()> restore, std::function<void()> press)
      : IControl(r),
        mReadout(readout),
        mResize(std::move(resize)),
        mRestore(std::move(restore)),
        mPress(std::move(press)) {}

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnMouseDblClick(float, float, const IMouseMod&) override { mRestore(); }
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;
  bool IsHit(float x, float y) const override;
  void Draw(IGraphics& g) override;

 private:
  void EndDrag();

  DebugOverlay& mReadout;
  const Resize mResize;
  const std::function<void()> mRestore, mPress;
  float mPressX = 0, mPressY = 0;
  float mWidth = 0, mHeight = 0;  // that the drag has reached; 0: it hasn't moved
};

}  // namespace zarvine
