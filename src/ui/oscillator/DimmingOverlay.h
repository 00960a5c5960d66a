#pragma once

#include "ui/kit/HintSource.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

// Darkens a section that isn't heard: its oscillator is off, out of focus, or another one is
// soloed.
class DimmingOverlay : public IControl, public HintSource {
 public:
  DimmingOverlay(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;
  // None: its parameter's would be that of everything beneath.
  std::optional<int> HintIdAt(float, float) const override { return -1; }

 private:
  const int mOscillator;
};

}  // namespace zarvine
