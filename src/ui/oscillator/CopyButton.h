#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class CopyButton : public IControl {
 public:
  enum Mode { kOscillator, kFilter, kLfos, kArp, kNoteMask, kShape, kNoteTunings, kWholeBlock };
  CopyButton(const IRECT& r, int oscillator, int mode, int lfo = -1);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
  const int mMode;
  const int mLfo;
};

}  // namespace zarvine
