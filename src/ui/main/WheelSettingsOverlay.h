#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class WheelSettingsOverlay : public IControl {
 public:
  explicit WheelSettingsOverlay(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
