#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class MultiTargetMenuControl : public IControl {
 public:
  MultiTargetMenuControl(const IRECT& r, int param);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
