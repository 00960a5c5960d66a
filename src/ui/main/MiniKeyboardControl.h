#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class MiniKeyboardControl : public IControl {
 public:
  MiniKeyboardControl(const IRECT& r, int param);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
