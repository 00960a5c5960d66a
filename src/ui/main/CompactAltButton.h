#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class CompactAltButton : public IControl {
 public:
  explicit CompactAltButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
