#pragma once

#include "dsp/LfoGenerator.h"

namespace zarvine {

// What the editor draws of one LFO of an engine: the values of the voice that claimed it last.
// Written by the audio thread.
struct LfoDisplay {
  iplug::Relaxed<double> output = 0, phase = 0;  // the phase with its start, as it is heard
  iplug::Relaxed<int> randomCounter = 0;
  iplug::Relaxed<bool> valid = false;
  iplug::Relaxed<int> voice = -1;

  // The engine's own LFO, which all voices share: shown until one of them claims the display.
  void PublishShared(const LfoGenerator& lfo) {
    if (voice < 0) Show(lfo);
  }

  void Publish(int voiceIndex, const LfoGenerator& lfo, bool claim) {
    if (voiceIndex < 0) return;
    if (claim) voice = voiceIndex;
    if (voice == voiceIndex) Show(lfo);
  }

  void Clear() { *this = LfoDisplay(); }

 private:
  void Show(const LfoGenerator& lfo) {
    output = lfo.output;
    phase = lfo.phase + lfo.phaseOffset;
    randomCounter = lfo.randomCounter;
    valid = true;
  }
};

}  // namespace zarvine
