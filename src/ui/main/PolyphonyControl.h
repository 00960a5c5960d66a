#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class PolyphonyControl : public IControl {
 public:
  PolyphonyControl(const IRECT& r, int param);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
