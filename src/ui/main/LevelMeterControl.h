#pragma once

#include "ui/kit/LevelMeter.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

// How loud an oscillator is, left above right.
class LevelMeterControl : public IControl, public IdleListener {
 public:
  LevelMeterControl(const IRECT& r, int oscillator);

  void OnAttached() override;
  void OnIdleTick() override;
  void Draw(IGraphics& g) override;

 private:
  StereoLevel Now() const;

  const int mOscillator;
  StereoLevel mShown;
};

}  // namespace zarvine
