#pragma once

#include "ui/kit/Toolkit.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

// Lets keys sound on after their release. A long press or the right button opens the menu of chords
// and scales; while a chord is being recorded, a click ends that.
class HoldControl : public IControl, public IdleListener {
 public:
  explicit HoldControl(const IRECT& r);

  void OnAttached() override;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float, float, const IMouseMod&) override { mPressed = false; }
  void OnPopupMenuSelection(IPopupMenu* menu) override;
  void OnIdleTick() override;  // blinks while a chord is being recorded
  void Draw(IGraphics& g) override;

 private:
  struct Face {
    IColor fill, outline, text;
    const char* caption;
    float size = 13, outlineWidth = 1;
  };
  Face GetFace() const;
  void ShowChordMenu();

  IPopupMenu mMenu;
  bool mPressed = false;
};

}  // namespace zarvine
