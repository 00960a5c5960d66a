#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class ModulationOverlayControl : public IControl {
 public:
  explicit ModulationOverlayControl(const IRECT& r);

  void EndLinkDrag() {}

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
