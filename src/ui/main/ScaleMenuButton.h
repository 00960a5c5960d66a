#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class ScaleMenuButton : public IControl {
 public:
  explicit ScaleMenuButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
