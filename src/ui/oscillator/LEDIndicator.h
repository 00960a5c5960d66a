#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class LEDIndicator : public IControl {
 public:
  LEDIndicator(const IRECT& r, int param);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
