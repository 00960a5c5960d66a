#pragma once

#include "ui/oscillator/ForwardingToggleControl.h"

namespace zarvine {

// When the steps begin anew: with the transport, a step or a key.
class ArpRetrigToggleButton : public ThreeStateToggle {
 public:
  ArpRetrigToggleButton(const IRECT& r, int param, const IVStyle& style)
      : ThreeStateToggle(r, param, style, {"Transpt", "StepRes", "KeyRes"}) {}
};

}  // namespace zarvine
