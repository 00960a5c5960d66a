#pragma once

#include "ui/oscillator/WaveButton.h"

namespace zarvine {

// What stands for the switch of this slot, on buttons of any size.
void DrawSamplerIcon(IGraphics& g, const IRECT& r, int slot, const IColor& colour);

// A switch of the sampler: loop, ping-pong, reverse, zero crossings. "Sample Loop" has a third
// state, in which notes start inside the loop.
class SamplerToggleButton : public WaveButton {
 public:
  SamplerToggleButton(const IRECT& r, int param);

  void OnMouseDown(float x, float y, const IMouseMod& mod) override;

 protected:
  bool IsShown() const override;
  Face GetFace() const override;
  void DrawIcon(IGraphics& g, const IColor& colour) override;

 private:
  int Slot() const;
  int State() const;
};

}  // namespace zarvine
