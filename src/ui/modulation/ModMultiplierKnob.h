#pragma once

#include "ui/kit/Toolkit.h"

namespace zarvine {

class ModMultiplierKnob : public IControl {
 public:
  ModMultiplierKnob(const IRECT& r, int param, bool opensLeft = false);

  // A marker, a fader, a blend button or a step grid; knobs have their companions in a fixed place.
  IControl* target = nullptr;

  void PlaceNearTarget() {}
  void Close() {}                           // its list of links
  void Toggle(float /*x*/, float /*y*/) {}  // stays beside its target, or goes

  void OnAttached() override;
  void Draw(IGraphics& g) override;

 private:
  const bool mOpensLeft;
};

}  // namespace zarvine
