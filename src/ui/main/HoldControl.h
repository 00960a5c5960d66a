#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class HoldControl : public IControl {
 public:
  explicit HoldControl(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
