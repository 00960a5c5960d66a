#pragma once

#include "ui/oscillator/ForwardingToggleControl.h"

namespace zarvine {

// How an LFO restarts with a note.
class LFORetrigToggleButton : public ThreeStateToggle {
 public:
  LFORetrigToggleButton(const IRECT& r, int param, const IVStyle& style)
      : ThreeStateToggle(r, param, style, {"Retrig", "Retrig", "P.Rate"}) {}
};

}  // namespace zarvine
