#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class SamplerSlicerButton : public IControl {
 public:
  SamplerSlicerButton(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
