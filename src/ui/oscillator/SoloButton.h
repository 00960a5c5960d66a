#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class SoloButton : public IControl {
 public:
  SoloButton(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
