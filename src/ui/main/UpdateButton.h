#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class UpdateButton : public IControl {
 public:
  explicit UpdateButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
