#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// Darkens a section that isn't heard: its oscillator is off, out of focus, or another one is
// soloed.
class DimmingOverlay : public IControl {
 public:
  DimmingOverlay(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
