#pragma once

#include "framework/graphics/KeyboardControls.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// A wheel beside the keyboard. The right button opens the card with its reach.
class WheelControl : public IWheelControl {
 public:
  using IWheelControl::IWheelControl;
  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
};

}  // namespace zarvine
