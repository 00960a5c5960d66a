#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class CompactSettingsButton : public IControl {
 public:
  explicit CompactSettingsButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
