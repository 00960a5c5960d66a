#pragma once

#include "ui/oscillator/WaveButton.h"

namespace zarvine {

// Lets an LFO take other random values with each note. Samples have none.
class LFONoiseSeedButton : public WaveButton {
 public:
  LFONoiseSeedButton(const IRECT& r, int oscillator, int lfo);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;

 protected:
  bool IsShown() const override;
  Face GetFace() const override;
  void DrawIcon(IGraphics& g, const IColor& colour) override;

 private:
  const int mLfo;
};

}  // namespace zarvine
