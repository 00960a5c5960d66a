#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class WheelSettingsOverlay : public IControl {
 public:
  explicit WheelSettingsOverlay(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
