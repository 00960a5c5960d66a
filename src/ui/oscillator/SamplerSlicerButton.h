#pragma once

#include "ui/oscillator/WaveButton.h"

namespace zarvine {

// Opens the slicer on what an oscillator's sample was made from.
class SamplerSlicerButton : public WaveButton {
 public:
  SamplerSlicerButton(const IRECT& r, int oscillator) : WaveButton(r, oscillator) {}

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;

 protected:
  bool IsShown() const override;
  Face GetFace() const override;
  void DrawIcon(IGraphics& g, const IColor& colour) override;
};

}  // namespace zarvine
