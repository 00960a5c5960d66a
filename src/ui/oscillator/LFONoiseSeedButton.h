#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class LFONoiseSeedButton : public IControl {
 public:
  LFONoiseSeedButton(const IRECT& r, int oscillator, int lfo);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
  const int mLfo;
};

}  // namespace zarvine
