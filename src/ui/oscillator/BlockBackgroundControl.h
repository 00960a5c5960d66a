#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class BlockBackgroundControl : public IControl {
 public:
  BlockBackgroundControl(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
