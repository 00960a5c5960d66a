#pragma once

#include "ui/oscillator/ReleaseButton.h"

namespace zarvine {

// Lets the arrangement record into the oscillator's tracks.
class ParamRecordButton : public ReleaseButton {
 public:
  ParamRecordButton(const IRECT& r, int oscillator) : ReleaseButton(r), mOscillator(oscillator) {}

  void OnClick(const IMouseMod& mod) override;
  void Draw(IGraphics& g) override;

 private:
  const int mOscillator;
};

}  // namespace zarvine
