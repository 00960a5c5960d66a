#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// Lights a section while something is copied that can be pasted there.
class HighlightControl : public IControl {
 public:
  HighlightControl(const IRECT& r, int oscillator, int blockSection);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
  const int mBlockSection;
};

}  // namespace zarvine
