#include "dsp/Tanh.h"

#include <cmath>
#include <cstdint>
#include <cstring>
#include <initializer_list>

#include "dsp/HotLoops.h"

// Vectors only exist inside inlined code, so how a processor would pass them doesn't matter.
#pragma GCC diagnostic ignored "-Wpsabi"

namespace zarvine {

ZARVINE_HOT void Tanh(double* values, int count) {
  using Four = double __attribute__((vector_size(32)));
  using Bits = int64_t __attribute__((vector_size(32)));
  int i = 0;
  for (; i + 4 <= count; i += 4) {
    Four x;
    std::memcpy(&x, values + i, sizeof(x));
    const Four most = Four{} + 20;
    x = x > most ? most : x;
    x = x < -most ? -most : x;
    // e^2x = 2^whole * e^rest
    constexpr double kRound = 0x1.8p52;
    const Four octaves = x * 2.8853900817779268;
    const Four shifted = octaves + kRound, whole = shifted - kRound;
    const Four rest = (octaves - whole) * 0.6931471805599453;
    Four sum = Four{} + 1.0 / 479001600;
    for (double factor : {1.0 / 39916800, 1.0 / 3628800, 1.0 / 362880, 1.0 / 40320, 1.0 / 5040,
                          1.0 / 720, 1.0 / 120, 1.0 / 24, 1.0 / 6, 1.0 / 2, 1.0, 1.0})
      sum = sum * rest + factor;
    const Four power = sum * (Four)((Bits)(whole + (kRound + 1023)) << 52);
    const Four tanh = (power - 1) / (power + 1);
    std::memcpy(values + i, &tanh, sizeof(tanh));
  }
  for (; i < count; ++i) values[i] = std::tanh(values[i]);
}

}  // namespace zarvine
