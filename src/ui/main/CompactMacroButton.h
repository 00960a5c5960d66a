#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class CompactMacroButton : public IControl {
 public:
  explicit CompactMacroButton(const IRECT& r);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
