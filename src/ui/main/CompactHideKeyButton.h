#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class CompactHideKeyButton : public IControl {
 public:
  explicit CompactHideKeyButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
