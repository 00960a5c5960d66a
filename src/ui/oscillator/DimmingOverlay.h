#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class DimmingOverlay : public IControl {
 public:
  DimmingOverlay(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
