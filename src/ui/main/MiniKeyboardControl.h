#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class MiniKeyboardControl : public IControl {
 public:
  MiniKeyboardControl(const IRECT& r, int param);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
