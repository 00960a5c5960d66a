#pragma once

#include <vector>

#include "fxedition/ui/Toolkit.h"
#include "ui/kit/ShownOnly.h"

namespace fxedition {

class ModMultiplierKnob;

// The topmost layer of links: opens, closes and draws the lists of dials above all other controls.
// It takes no pointer.
class ModIntensityOverlay : public IControl {
 public:
  ModIntensityOverlay();
  void Step();  // with every tick
  void Draw(IGraphics& g) override;

 private:
  const std::vector<ModMultiplierKnob*>& Companions();

  ShownOnly<ModMultiplierKnob> mShown;
};

}  // namespace fxedition
