#pragma once

#include "dsp/LfoGenerator.h"

namespace zarvine {

// What the editor draws of one LFO of an engine: the values of the voice that claimed it last.
// Written by the audio thread.
struct LfoDisplay {
  iplug::Relaxed<double> output = 0, phase = 0;
  iplug::Relaxed<int> randomCounter = 0;
  iplug::Relaxed<bool> valid = false;
  iplug::Relaxed<int> voice = -1;

  void Publish(int voiceIndex, const LfoGenerator& lfo, bool claim) {
    if (voiceIndex < 0) return;
    if (claim) voice = voiceIndex;
    if (voice != voiceIndex) return;
    output = lfo.output;
    phase = lfo.phase;
    randomCounter = lfo.randomCounter;
    valid = true;
  }

  void Clear() { *this = LfoDisplay(); }
};

}  // namespace zarvine
