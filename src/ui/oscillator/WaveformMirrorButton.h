#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class WaveformMirrorButton : public IControl {
 public:
  WaveformMirrorButton(const IRECT& r, int oscillator, int lfo = -1);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
  const int mLfo;
};

}  // namespace zarvine
