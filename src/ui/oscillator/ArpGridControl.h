#pragma once

#include "ui/kit/HintSource.h"
#include "ui/kit/Toolkit.h"

namespace zarvine {

class ArpGridControl : public IControl, public HintSource {
 public:
  ArpGridControl(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;
  std::optional<int> HintIdAt(float x, float y) const override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
