#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class MultiTargetMenuControl : public IControl {
 public:
  MultiTargetMenuControl(const IRECT& r, int param);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
