#pragma once

#include "dsp/Slots.h"

namespace zarvine {

// What one oscillator takes from the others in a block. Masks have bit k for oscillator k. All
// fields stay zero for an oscillator that is off.
struct OscOrderInput {
  bool on = false;
  int sendTo = 0;                                            // oscillators that it feeds
  bool dfm = false, afm = false, am = false, blend = false;  // ... in one of these ways
  int linkSources = 0;   // their output modulates a parameter of this one
  int macroSources = 0;  // their LFOs drive a macro that modulates this one
};

// Oscillators of a stage depend on earlier stages only.
struct OscOrder {
  struct Stage {
    int count = 0;
    int oscillators[kOscillators] = {};
  };
  int stageCount = 0;
  Stage stages[kOscillators];
  // In circles some render before others that they listen to.
  bool hasCircles = false;
  int lateLfos = 0;                // a bit for each whose LFOs drive a macro of an earlier one
  int earlier[kOscillators] = {};  // a bit for each that renders before this one
  bool IsBefore(int oscillator, int other) const { return earlier[other] >> oscillator & 1; }

  template <typename Function>
  void ForEach(Function&& use) const {
    for (int s = 0; s < stageCount; ++s) {
      for (int i = 0; i < stages[s].count; ++i) use(stages[s].oscillators[i]);
    }
  }
};

// Sorts the oscillators that are on so that each renders after those it listens to. A cycle is
// broken at the oscillator with the fewest open dependencies.
OscOrder ComputeOscillatorOrder(const OscOrderInput (&inputs)[kOscillators]);

}  // namespace zarvine
