#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class MacroLinkOverlay : public IControl {
 public:
  explicit MacroLinkOverlay(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
