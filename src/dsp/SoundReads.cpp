#include "dsp/SoundReads.h"

#include <array>
#include <cmath>
#include <cstdint>
#include <cstring>

#include "dsp/HotLoops.h"

// Vectors only exist inside inlined code, so how a processor would pass them doesn't matter.
#pragma GCC diagnostic ignored "-Wpsabi"

namespace zarvine {

namespace {

using Doubles = double __attribute__((vector_size(32)));
using Ints = int32_t __attribute__((vector_size(16)));
using Floats = float __attribute__((vector_size(16)));
using Eight = float __attribute__((vector_size(32)));

template <typename Vector>
ZARVINE_KERNEL Vector Load(const void* values) {
  Vector loaded;
  std::memcpy(&loaded, values, sizeof(loaded));
  return loaded;
}

// ---- The sinc

constexpr int kRows = 2048;  // places between two frames
using SincTable = std::array<std::array<float, kSincFrames>, kRows + 1>;

// The modified Bessel function of order 0, of which the window is made.
double Bessel(double x) {
  double sum = 1, term = 1;
  for (int k = 1; term > 1e-12 * sum; ++k) {
    term *= x * x / (4.0 * k * k);
    sum += term;
  }
  return sum;
}

alignas(64) const SincTable sincTable = [] {
  constexpr double kShape = 7;  // of the window: steeper slopes leave more of the images
  SincTable table;
  for (int r = 0; r <= kRows; ++r) {
    double row[kSincFrames], sum = 0;
    for (int i = 0; i < kSincFrames; ++i) {
      const double x = i - kSincBefore - double(r) / kRows, edge = x / (kSincFrames / 2);
      const double sinc = std::abs(x) < 1e-12 ? 1 : std::sin(M_PI * x) / (M_PI * x);
      row[i] = sinc * Bessel(kShape * std::sqrt(std::max(0.0, 1 - edge * edge)));
      sum += row[i];
    }
    for (int i = 0; i < kSincFrames; ++i) table[size_t(r)][size_t(i)] = float(row[i] / sum);
  }
  return table;
}();

ZARVINE_KERNEL const float* Row(double fraction) {
  return sincTable[size_t(fraction * kRows + 0.5)].data();
}

// The sound at a place as four numbers to add up.
ZARVINE_KERNEL Floats Weigh(const float* around, const float* row) {
  const Eight sum =
      Load<Eight>(around) * Load<Eight>(row) + Load<Eight>(around + 8) * Load<Eight>(row + 8);
  return __builtin_shufflevector(sum, sum, 0, 1, 2, 3) +
         __builtin_shufflevector(sum, sum, 4, 5, 6, 7);
}

ZARVINE_KERNEL void Add(const float* sound, const double* places, const double* gains, double* out,
                        int count) {
  const auto weigh = [sound](double place) __attribute__((always_inline)) {
    const int whole = int(place);
    return Weigh(sound + whole - kSincBefore, Row(place - whole));
  };
  int i = 0;
  for (; i + 4 <= count; i += 4) {
    const Floats a = weigh(places[i]), b = weigh(places[i + 1]);
    const Floats c = weigh(places[i + 2]), d = weigh(places[i + 3]);
    const Floats ab =
        __builtin_shufflevector(a, b, 0, 4, 1, 5) + __builtin_shufflevector(a, b, 2, 6, 3, 7);
    const Floats cd =
        __builtin_shufflevector(c, d, 0, 4, 1, 5) + __builtin_shufflevector(c, d, 2, 6, 3, 7);
    const Floats all =
        __builtin_shufflevector(ab, cd, 0, 1, 4, 5) + __builtin_shufflevector(ab, cd, 2, 3, 6, 7);
    const Doubles sum =
        Load<Doubles>(out + i) + Load<Doubles>(gains + i) * __builtin_convertvector(all, Doubles);
    std::memcpy(out + i, &sum, sizeof(sum));
  }
  for (; i < count; ++i) {
    const Floats x = weigh(places[i]);
    out[i] += gains[i] * ((x[0] + x[2]) + (x[1] + x[3]));
  }
}

// ---- Straight lines

// The sound at four places.
ZARVINE_KERNEL Doubles ReadLines(const float* sound, const Doubles& places) {
  const Ints whole = __builtin_convertvector(places, Ints);
  // A frame and the next one in one load.
  const auto pair = [&](int i) __attribute__((always_inline)) {
    double both;
    std::memcpy(&both, sound + whole[i], sizeof(both));
    return both;
  };
  using Pairs = double __attribute__((vector_size(16)));
  const auto a = (Floats)Pairs{pair(0), pair(1)}, b = (Floats)Pairs{pair(2), pair(3)};
  const auto from = __builtin_convertvector(__builtin_shufflevector(a, b, 0, 2, 4, 6), Doubles);
  const auto to = __builtin_convertvector(__builtin_shufflevector(a, b, 1, 3, 5, 7), Doubles);
  return from + (to - from) * (places - __builtin_convertvector(whole, Doubles));
}

ZARVINE_KERNEL WaveMatch Match(const float* sound, double start, const double* offsets,
                               const double* wanted) {
  Doubles product = {}, energy = {};
  for (int i = 0; i < kMatchPoints; i += 4) {
    const Doubles value = ReadLines(sound, start + Load<Doubles>(offsets + i));
    product += value * Load<Doubles>(wanted + i);
    energy += value * value;
  }
  return {product[0] + product[1] + product[2] + product[3],
          energy[0] + energy[1] + energy[2] + energy[3]};
}

}  // namespace

double ReadSound(const float* around, double fraction) {
  const Floats x = Weigh(around, Row(fraction));
  return (x[0] + x[2]) + (x[1] + x[3]);
}

ZARVINE_HOT void AddReads(const float* sound, const double* places, const double* gains,
                          double* out, int count) {
  Add(sound, places, gains, out, count);
}

ZARVINE_HOT WaveMatch MatchWave(const float* sound, double start, const double* offsets,
                                const double* wanted) {
  return Match(sound, start, offsets, wanted);
}

}  // namespace zarvine
