#pragma once

#include "framework/graphics/StockControls.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

class ForwardingCaptionControl : public ICaptionControl {
 public:
  ForwardingCaptionControl(const IRECT& r, int param, const IText& style);
};

}  // namespace zarvine
