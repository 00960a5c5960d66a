#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// The ground of the LFOs' pages, in the colour of the one that is shown.
class LFOContainer : public IControl {
 public:
  LFOContainer(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
