#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class FXRoutingMatrixSlot : public IControl {
 public:
  FXRoutingMatrixSlot(const IRECT& r, int param, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
