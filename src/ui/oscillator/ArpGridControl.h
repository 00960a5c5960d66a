#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class ArpGridControl : public IControl {
 public:
  ArpGridControl(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
