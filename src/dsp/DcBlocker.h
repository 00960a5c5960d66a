#pragma once

#include <cmath>
#include <cstring>

#include "dsp/FrameMath.h"

namespace zarvine {

// Removes the constant part of a signal.
struct DcBlocker {
  double previousInput = 0, previousOutput = 0;
  double coefficient = 0.99573;

  void SetFrequency(double hz, double sampleRate) {
    coefficient = std::exp(-2 * 3.141592653589793 * hz / sampleRate);
  }
  // How much higher it lets the edges of a wave come, about: 1 to 2. `increment`: cycles per frame.
  double Lift(double increment) const {
    const double lost = 1 - coefficient;
    return 1 + lost / (lost + 3 * increment);
  }
  void Clear() { previousInput = previousOutput = 0; }
  bool IsAtRest() const { return previousInput == 0 && previousOutput == 0; }

  double Process(double x) {
    const double y = x - previousInput + coefficient * previousOutput;
    previousInput = x;
    previousOutput = y;
    return y;
  }
  // Eight frames at a time, so that only every eighth one waits for the one before.
  void Process(double* sound, int count) {
    using Four = double __attribute__((vector_size(32)));
    const double f = coefficient, f2 = f * f, f4 = f2 * f2, f8 = f4 * f4;
    const Four powers = {f, f2, f2 * f, f4}, none{};
    Four before = none + previousInput;
    double out = previousOutput;
    const int whole = count / 8 * 8;
    if (whole > 0) previousInput = sound[whole - 1];
    int i = 0;
    for (; i < whole; i += 8) {
      Four x, y;
      std::memcpy(&x, sound + i, sizeof(x));
      std::memcpy(&y, sound + i + 4, sizeof(y));
      const Four end = y;
      y -= __builtin_shufflevector(x, y, 3, 4, 5, 6);
      x -= __builtin_shufflevector(before, x, 3, 4, 5, 6);
      before = end;
      x += f * __builtin_shufflevector(none, x, 0, 4, 5, 6);
      y += f * __builtin_shufflevector(none, y, 0, 4, 5, 6);
      x += f2 * __builtin_shufflevector(none, x, 0, 1, 4, 5);
      y += f2 * __builtin_shufflevector(none, y, 0, 1, 4, 5);
      y += powers * x[3];
      const double last = out;
      out = y[3] + f8 * last;
      x += powers * last;
      y += powers * (f4 * last);
      std::memcpy(sound + i, &x, sizeof(x));
      std::memcpy(sound + i + 4, &y, sizeof(y));
    }
    previousOutput = out;
    for (; i < count; ++i) sound[i] = Process(sound[i]);
  }
  // While it is switched off: the constant part comes back as softly as it went.
  void Pass(double* sound, int count) {
    if (count < 1) return;
    double missing = previousOutput - previousInput;
    previousInput = sound[count - 1];
    for (int i = 0; i < count && missing != 0; ++i) {
      missing *= coefficient;
      if (std::abs(missing) < 1e-9) missing = 0;
      sound[i] += missing;
    }
    previousOutput = previousInput + missing;
  }
};

}  // namespace zarvine
