#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class CompactFXButton : public IControl {
 public:
  explicit CompactFXButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
