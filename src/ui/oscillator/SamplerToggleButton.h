#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class SamplerToggleButton : public IControl {
 public:
  SamplerToggleButton(const IRECT& r, int param);

  void Draw(IGraphics& g) override;
};

}  // namespace zarvine
