#pragma once

#include "fxedition/ui/Toolkit.h"
#include "ui/kit/ValueCaption.h"

namespace fxedition {

// The value below a knob.
class ValueBox : public ValueCaption {
 public:
  ValueBox(const IRECT& r, int param);

  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;

 private:
  void ShowMenu(IPopupMenu& menu) override;
};

}  // namespace fxedition
