#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class ModIntensityOverlay : public IControl {
 public:
  explicit ModIntensityOverlay(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
