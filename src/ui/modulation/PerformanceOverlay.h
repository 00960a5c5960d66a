#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class PerformanceOverlay : public IControl {
 public:
  explicit PerformanceOverlay(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
