#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class SwingControl : public IControl {
 public:
  SwingControl(const IRECT& r, int param);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
