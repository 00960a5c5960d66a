#pragma once

#include "ui/kit/ShownOnly.h"
#include "ui/kit/Toolkit.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

class ModMultiplierKnob;

// The topmost layer of the window's links: opens, closes and draws the companions' lists above all
// other controls. It takes no pointer.
class ModIntensityOverlay : public IControl, public IdleListener {
 public:
  explicit ModIntensityOverlay(const IRECT& r);

  void OnAttached() override;
  void OnIdleTick() override;
  void Draw(IGraphics& g) override;

 private:
  const std::vector<ModMultiplierKnob*>& Companions();

  ShownOnly<ModMultiplierKnob> mShown;
};

}  // namespace zarvine
