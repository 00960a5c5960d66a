#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class VideoWaveformTab : public IControl {
 public:
  VideoWaveformTab(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
