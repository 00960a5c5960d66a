#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class LevelMeterControl : public IControl {
 public:
  LevelMeterControl(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
