#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class OscillatorDisplay : public IControl {
 public:
  OscillatorDisplay(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
