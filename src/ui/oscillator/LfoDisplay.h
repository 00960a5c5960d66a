#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class LfoDisplay : public IControl {
 public:
  LfoDisplay(const IRECT& r, int oscillator, int lfo);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
  const int mLfo;
};

}  // namespace zarvine
