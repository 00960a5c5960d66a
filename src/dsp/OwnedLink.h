#pragma once

#include <cmath>

#include "dsp/Slots.h"
#include "framework/core/Relaxed.h"

namespace zarvine {

inline bool IsLink(double depth) { return std::abs(depth) > 1e-15; }

// An oscillator's own LFO or arpeggiator output that moves something all oscillators share. One
// oscillator at a time can own such a link.
struct OwnedLink {
  iplug::Relaxed<double> depth = 0;
  iplug::Relaxed<int> owner = -1;  // oscillator, -1 none

  // -1 while there is no link. The editor may end it at any time, so ask once and keep the answer.
  int Owner() const {
    const int oscillator = owner;
    return IsOscillator(oscillator) && IsLink(depth) ? oscillator : -1;
  }
  bool Exists() const { return Owner() >= 0; }
  unsigned OwnerBit() const {  // none without a link
    const int oscillator = Owner();
    return oscillator < 0 ? 0 : 1u << oscillator;
  }
};

}  // namespace zarvine
