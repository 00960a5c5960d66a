#pragma once

#include <cmath>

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

  // Four frames at a time, so that only every fourth one waits for the one before.
  void Process(double* sound, int count) {
    const double r = coefficient, r2 = r * r, r3 = r2 * r, r4 = r2 * r2;
    int i = 0;
    for (; i + 4 <= count; i += 4) {
      double* const x = sound + i;
      const double a = x[0] - previousInput;
      const double b = x[1] - x[0] + r * a;
      const double c = x[2] - x[1] + r * b;
      const double d = x[3] - x[2] + r * c;
      previousInput = x[3];
      x[0] = a + r * previousOutput;
      x[1] = b + r2 * previousOutput;
      x[2] = c + r3 * previousOutput;
      x[3] = previousOutput = d + r4 * previousOutput;
    }
    for (; i < count; ++i) sound[i] = Process(sound[i]);
  }
};

}  // namespace zarvine
