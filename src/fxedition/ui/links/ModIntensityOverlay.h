#pragma once

#include <vector>

#include "fxedition/ui/Toolkit.h"
#include "ui/kit/ShownOnly.h"

namespace fxedition {

class ModMultiplierKnob;

// The topmost layer of links: opens, closes and draws the lists of dials above all other controls,
// and hands them the pointer there.
class ModIntensityOverlay : public IControl {
 public:
  ModIntensityOverlay();
  void UpdateOnIdle();
  bool IsHit(float x, float y) const override { return OpenListAt(x, y) != nullptr; }
  IControl* TakerAt(float x, float y) override;
  void Draw(IGraphics& g) override;

 private:
  const std::vector<ModMultiplierKnob*>& Companions() const;
  ModMultiplierKnob* OpenListAt(float x, float y) const;  // null: none

  mutable ShownOnly<ModMultiplierKnob> mShown;
};

}  // namespace fxedition
