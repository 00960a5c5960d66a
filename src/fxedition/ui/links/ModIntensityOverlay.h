#pragma once

#include "fxedition/ui/Toolkit.h"

namespace fxedition {

// The topmost layer of links: opens, closes and draws the lists of dials above all other controls.
// It takes no pointer.
class ModIntensityOverlay : public IControl {
 public:
  ModIntensityOverlay();
  void Step();  // with every tick
  void Draw(IGraphics& g) override;
};

}  // namespace fxedition
