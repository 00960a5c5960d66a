#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class ScaleMenuButton : public IControl {
 public:
  explicit ScaleMenuButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
