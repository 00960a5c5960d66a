#pragma once

#include "ui/kit/HintSource.h"
#include "ui/oscillator/WaveButton.h"

namespace zarvine {

// Lets an LFO take other random values with each note. Samples have none.
class LFONoiseSeedButton : public WaveButton, public HintSource {
 public:
  LFONoiseSeedButton(const IRECT& r, int oscillator, int lfo);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;
  // Its parameter only tells whether there is anything random.
  std::optional<int> HintIdAt(float, float) const override { return -1; }

 protected:
  bool IsShown() const override;
  Face GetFace() const override;
  void DrawIcon(IGraphics& g, const IColor& colour) override;

 private:
  const int mLfo;
};

}  // namespace zarvine
