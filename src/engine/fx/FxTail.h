#pragma once

#include <functional>

#include "engine/fx/FxNodes.h"

namespace zarvine {

// How long an oscillator's pedals sound on after it fell silent, in seconds.
struct FxTailEstimate {
  double delay = 0;  // until the echoes have fallen by 80 dB
  double reverb = 0;
  double firstEcho = 0;  // silence may last this long before something comes back

  // Takes in a pedal that the oscillator enters. `readParam` gives a parameter's plain value.
  void Add(FxNodeId node, double tempo, const std::function<double(int)>& readParam);
};

}  // namespace zarvine
