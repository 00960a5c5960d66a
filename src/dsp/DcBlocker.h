#pragma once

#include <cmath>

#include "dsp/FrameMath.h"

namespace zarvine {

// Removes the constant part of a signal.
struct DcBlocker {
  double previousInput = 0, previousOutput = 0;
  double coefficient = 0.99573;

  void SetFrequency(double hz, double sampleRate) {
    coefficient = std::exp(-2 * 3.141592653589793 * hz / sampleRate);
  }
  void Clear() { previousInput = previousOutput = 0; }

  double Process(double x) {
    const double y = x - previousInput + coefficient * previousOutput;
    previousInput = x;
    previousOutput = y;
    return y;
  }
  void Process(double* sound, int count) {
    if (count <= 0) return;
    const double last = sound[count - 1];
    for (int i = count - 1; i > 0; --i) sound[i] -= sound[i - 1];
    sound[0] -= previousInput;
    previousInput = last;
    previousOutput = FeedBack(sound, count, coefficient, previousOutput);
  }
};

}  // namespace zarvine
