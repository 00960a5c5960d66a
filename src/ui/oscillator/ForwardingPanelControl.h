#pragma once

#include "framework/graphics/StockControls.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

class ForwardingPanelControl : public IPanelControl {
 public:
  ForwardingPanelControl(const IRECT& r, const IColor& colour, bool frame = false);
};

}  // namespace zarvine
