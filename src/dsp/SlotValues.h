#pragma once

#include "dsp/Slots.h"

namespace zarvine {

// An oscillator's parameters by slot, as the voices want them: "%" parameters as fractions (except
// the four gains of 215..218 and "Crush Mix", which stay in %), "Phase" in cycles, "FX
// Drive" / 40, tunings in semitones, "Fine" in cents, times in ms, everything else as it is.
struct SlotValues {
  double value[kBlockSlots] = {};

  double operator[](int slot) const { return value[slot]; }
  double& operator[](int slot) { return value[slot]; }
  bool IsOn(int slot) const { return value[slot] > 0.5; }
  int Whole(int slot) const { return int(value[slot]); }
};

}  // namespace zarvine
