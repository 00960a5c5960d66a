#pragma once

#include "framework/graphics/StockControls.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// The ground of a section. A press on it leaves link mode, or closes what had opened beside other
// controls.
class ForwardingPanelControl : public IPanelControl {
 public:
  ForwardingPanelControl(const IRECT& r, const IColor& colour, bool frame = false);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  void OnMouseWheel(float x, float y, const IMouseMod& mod, float notches) override;
};

}  // namespace zarvine
