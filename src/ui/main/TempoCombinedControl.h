#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class TempoCombinedControl : public IControl {
 public:
  explicit TempoCombinedControl(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
