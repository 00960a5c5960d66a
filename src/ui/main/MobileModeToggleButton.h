#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class MobileModeToggleButton : public IControl {
 public:
  explicit MobileModeToggleButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
