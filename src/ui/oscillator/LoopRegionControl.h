#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class LoopRegionControl : public IControl {
 public:
  LoopRegionControl(const IRECT& r, int param);

  void OnAttached() override;
  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
