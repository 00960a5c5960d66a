#pragma once

#include "ui/main/ValueField.h"

namespace zarvine {

// The swing of all arpeggiators and the arrangement. A drag turns it too.
class SwingControl : public ValueField {
 public:
  SwingControl(const IRECT& r, int param) : ValueField(r, param, 1) {}

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseDrag(float x, float y, float dX, float dY, const IMouseMod& mod) override;
  void OnMouseUp(float x, float y, const IMouseMod& mod) override;
  void OnTouchCancelled(float x, float y, const IMouseMod& mod) override;

 protected:
  std::string Text() const override;
  std::string EditedText() const override;
  Look GetLook() const override;

 private:
  void EndDrag();

  float mPressY = 0;
  bool mPressed = false, mDragged = false;
};

}  // namespace zarvine
