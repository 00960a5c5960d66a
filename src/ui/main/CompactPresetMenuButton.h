#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class CompactPresetMenuButton : public IControl {
 public:
  explicit CompactPresetMenuButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
