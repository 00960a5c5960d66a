#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class PolyphonyControl : public IControl {
 public:
  PolyphonyControl(const IRECT& r, int param);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
