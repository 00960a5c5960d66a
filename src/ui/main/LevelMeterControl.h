#pragma once

#include "ui/kit/Toolkit.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

// How loud an oscillator is, left above right, from -60 to +3 dB.
class LevelMeterControl : public IControl, public IdleListener {
 public:
  LevelMeterControl(const IRECT& r, int oscillator);

  void OnAttached() override;
  void OnIdleTick() override;
  void Draw(IGraphics& g) override;

 private:
  struct Levels {
    float left = 0, right = 0;
  };
  Levels Now() const;

  const int mOscillator;
  Levels mShown;
};

}  // namespace zarvine
