#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class BlockHeaderControl : public IControl {
 public:
  BlockHeaderControl(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
