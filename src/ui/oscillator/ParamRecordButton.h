#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class ParamRecordButton : public IControl {
 public:
  ParamRecordButton(const IRECT& r, int oscillator);

  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
