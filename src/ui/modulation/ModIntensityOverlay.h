#pragma once

#include "ui/kit/ShownOnly.h"
#include "ui/kit/Toolkit.h"
#include "ui/shell/Listeners.h"

namespace zarvine {

class ModMultiplierKnob;

// The topmost layer of the window's links: opens, closes and draws the companions' lists above all
// other controls, and hands them the pointer there.
class ModIntensityOverlay : public IControl, public IdleListener {
 public:
  explicit ModIntensityOverlay(const IRECT& r);

  void OnAttached() override;
  void OnIdleTick() override;
  bool IsHit(float x, float y) const override { return OpenListAt(x, y) != nullptr; }
  IControl* TakerAt(float x, float y) override;
  void Draw(IGraphics& g) override;

 private:
  const std::vector<ModMultiplierKnob*>& Companions() const;
  ModMultiplierKnob* OpenListAt(float x, float y) const;  // null: none

  mutable ShownOnly<ModMultiplierKnob> mShown;
};

}  // namespace zarvine
