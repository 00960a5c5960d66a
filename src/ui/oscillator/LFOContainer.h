#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class LFOContainer : public IControl {
 public:
  LFOContainer(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
