#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class TempoCombinedControl : public IControl {
 public:
  explicit TempoCombinedControl(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
