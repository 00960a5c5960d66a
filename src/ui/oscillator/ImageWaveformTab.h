#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class ImageWaveformTab : public IControl {
 public:
  ImageWaveformTab(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
