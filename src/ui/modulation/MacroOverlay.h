#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class MacroOverlay : public IControl {
 public:
  explicit MacroOverlay(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
