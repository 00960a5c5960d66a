#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class WaveformPreviewControl : public IControl {
 public:
  WaveformPreviewControl(const IRECT& r, int oscillator, int lfo = -1);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
  const int mLfo;
};

}  // namespace zarvine
