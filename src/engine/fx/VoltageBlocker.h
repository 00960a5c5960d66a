#pragma once

#include "dsp/DcBlocker.h"

namespace zarvine {

// Keeps a constant voltage out of a line that hears its own echoes: it would add up with each of
// them. Two in a row, or its beginning would stay there as a smaller one. They are so low that the
// bass keeps its level and its place.
struct VoltageBlocker {
  DcBlocker first, second;

  void SetRate(double sampleRate) {
    constexpr double kHz = 1.5;
    first.SetFrequency(kHz, sampleRate);
    second.SetFrequency(kHz, sampleRate);
  }
  void Clear() {
    first.Clear();
    second.Clear();
  }
  double Process(double x) { return second.Process(first.Process(x)); }
  void Process(double* sound, int frames) {
    first.Process(sound, frames);
    second.Process(sound, frames);
  }
};

}  // namespace zarvine
