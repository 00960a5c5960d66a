#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class CompactHideKeyButton : public IControl {
 public:
  explicit CompactHideKeyButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
