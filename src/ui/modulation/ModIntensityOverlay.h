#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class ModIntensityOverlay : public IControl {
 public:
  explicit ModIntensityOverlay(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
