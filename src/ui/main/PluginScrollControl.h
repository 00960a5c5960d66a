#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

// The view onto the strip of oscillator blocks: moves, clips, hides and shows their controls.
class PluginScrollControl : public IControl {
 public:
  explicit PluginScrollControl(const IRECT& r);

  void UpdateChildLayout(bool force = false);  // places all children for the present offsets
  void ScrollToOscillator(int oscillator);

  void OnResize() override;
  void Draw(IGraphics& g) override;
  bool IsHit(float x, float y) const override;

 private:
  float mOffsetX = 0, mOffsetY = 0;
};

}  // namespace zarvine
