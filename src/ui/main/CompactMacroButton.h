#pragma once

#include "ui/Toolkit.h"

namespace zarvine {

class CompactMacroButton : public IControl {
 public:
  explicit CompactMacroButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
