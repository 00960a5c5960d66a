#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class WaveformPencilButton : public IControl {
 public:
  enum Mode { kDrawLfo, kDrawWave, kEditSample };
  WaveformPencilButton(const IRECT& r, int oscillator, int lfo, int mode);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
  const int mLfo;
  const int mMode;
};

}  // namespace zarvine
