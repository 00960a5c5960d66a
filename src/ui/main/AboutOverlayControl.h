#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class AboutOverlayControl : public IControl {
 public:
  explicit AboutOverlayControl(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
