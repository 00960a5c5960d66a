#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// The lamp beside a switch. Without a parameter its value says whether it is lit.
class LEDIndicator : public IControl {
 public:
  LEDIndicator(const IRECT& r, int param);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
