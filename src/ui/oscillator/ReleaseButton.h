#pragma once

#include "ui/oscillator/BlockWidget.h"

namespace zarvine {

// A button that acts when it is let go, so that a press can be taken back.
class ReleaseButton : public BlockWidget<IControl> {
 public:
  explicit ReleaseButton(const IRECT& r, int param = -1) : BlockWidget(r, param) {
    mDblAsSingleClick = true;
  }

  void OnMouseDown(float, float, const IMouseMod&) override { SetPressed(true); }
  void OnMouseUp(float x, float y, const IMouseMod& mod) override {
    const bool clicked = mPressed && mRECT.Contains(x, y);
    SetPressed(false);
    if (clicked) OnClick(mod);
  }
  void OnTouchCancelled(float, float, const IMouseMod&) override { SetPressed(false); }

 protected:
  virtual void OnClick(const IMouseMod& mod) = 0;
  IRECT Face() const { return mPressed ? mRECT.Grow(-1.5f) : mRECT; }

 private:
  void SetPressed(bool pressed) {
    mPressed = pressed;
    SetDirty(false);
  }

  bool mPressed = false;
};

}  // namespace zarvine
