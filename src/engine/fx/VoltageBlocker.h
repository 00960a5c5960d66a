#pragma once

#include <cmath>
#include <cstring>

#include "dsp/HotLoops.h"

namespace zarvine {

// Keeps a constant voltage out of the lines of both sides that hear their own echoes: it would add
// up with each of them. Two high-passes in a row, or its beginning would stay there as a smaller
// one. They are so low that the bass keeps its level and its place.
class VoltageBlocker {
 public:
  void SetRate(double sampleRate) {
    constexpr double kHz = 1.5;
    mKeep = std::exp(-2 * M_PI * kHz / sampleRate);
  }
  void Clear() { mFirst = mSecond = Two{}; }

  void Process(double& left, double& right) {
    Two sides = {left, right};
    for (Two* rest : {&mFirst, &mSecond}) {
      const Two in = sides;
      sides += *rest;
      *rest = mKeep * *rest - (1 - mKeep) * in;
    }
    left = sides[0];
    right = sides[1];
  }

  // Four frames at a time, so that only every fourth one waits for the one before.
  ZARVINE_KERNEL void Process(double* left, double* right, int frames) {
    Two first = mFirst, second = mSecond;
    int i = 0;
    for (; i + 4 <= frames; i += 4) {
      Four l, r;
      std::memcpy(&l, left + i, sizeof(l));
      std::memcpy(&r, right + i, sizeof(r));
      Four even = __builtin_shufflevector(l, r, 0, 4, 2, 6);
      Four odd = __builtin_shufflevector(l, r, 1, 5, 3, 7);
      PassFour(first, even, odd);
      PassFour(second, even, odd);
      l = __builtin_shufflevector(even, odd, 0, 4, 2, 6);
      r = __builtin_shufflevector(even, odd, 1, 5, 3, 7);
      std::memcpy(left + i, &l, sizeof(l));
      std::memcpy(right + i, &r, sizeof(r));
    }
    mFirst = first;
    mSecond = second;
    for (; i < frames; ++i) Process(left[i], right[i]);
  }

 private:
  using Two = double __attribute__((vector_size(16)));   // a frame: left, right
  using Four = double __attribute__((vector_size(32)));  // two frames

  // One of the high-passes, for frames 0 and 2 and frames 1 and 3.
  ZARVINE_KERNEL void PassFour(Two& rest, Four& even, Four& odd) const {
    const double keep2 = mKeep * mKeep;
    const Four none{}, taken = (1 - mKeep) * (mKeep * even + odd);  // by frames 0 and 1, 2 and 3
    const Four evenRest =
        Four{1, 1, keep2, keep2} * __builtin_shufflevector(rest, rest, 0, 1, 0, 1) -
        __builtin_shufflevector(none, taken, 0, 1, 4, 5);
    const Four oddRest = mKeep * evenRest - (1 - mKeep) * even;
    rest = keep2 * keep2 * rest - (keep2 * __builtin_shufflevector(taken, taken, 0, 1) +
                                   __builtin_shufflevector(taken, taken, 2, 3));
    even += evenRest;
    odd += oddRest;
  }

  double mKeep = 0;
  Two mFirst{}, mSecond{};  // what each high-pass adds to the next frame
};

}  // namespace zarvine
