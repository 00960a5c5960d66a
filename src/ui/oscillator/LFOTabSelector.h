#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class LFOTabSelector : public IControl {
 public:
  LFOTabSelector(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
