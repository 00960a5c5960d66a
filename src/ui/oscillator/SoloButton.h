#pragma once

#include "ui/oscillator/ReleaseButton.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

// Only soloed oscillators are heard. It pulses, lest the silence of the others is a riddle.
class SoloButton : public ReleaseButton, public IdleListener {
 public:
  SoloButton(const IRECT& r, int oscillator);

  void OnAttached() override;
  void OnIdleTick() override;
  void OnClick(const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;

 private:
  bool IsOn() const { return GetValue() >= 0.5; }
};

}  // namespace zarvine
