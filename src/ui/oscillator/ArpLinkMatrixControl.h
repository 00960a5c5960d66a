#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class ArpLinkMatrixControl : public IControl {
 public:
  ArpLinkMatrixControl(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
