#pragma once

#include "dsp/DrawnShape.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// One cycle of an oscillator's wave.
struct WavePicture {
  int wave;           // Waveform, but no sample
  double pulseWidth;  // 0..1
  const DrawnShape& drawn;
  double sign = 1;

  void Draw(IGraphics& g, const IRECT& r) const;
};

}  // namespace zarvine
