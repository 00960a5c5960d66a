#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

#include "dsp/HotLoops.h"
#include "dsp/LfoShapes.h"

namespace zarvine {

constexpr int kSineTableSize = 65536;
constexpr int kLfoTableSize = 4096;

// One cycle each, filled before main() and constant from then on. The last entry closes the cycle,
// so that reading between two entries never wraps.
extern const std::array<float, kSineTableSize + 1> SineTable;
extern const std::array<std::array<float, kLfoTableSize + 1>, kLfoShapes> LfoShapeTables;
extern const std::array<float, kLfoTableSize + 1> RaisedCosineTable;  // 0 to 1, smooth at both ends

// Touches the big tables, so that the audio thread takes no page fault on them later. The result
// only keeps the reads alive.
std::byte PrefaultDspTables();

// `phase` in cycles, 0..1.
inline double ReadSine(double phase) {
  const double x = phase * kSineTableSize;
  const int i = int(x) & (kSineTableSize - 1);
  const double a = SineTable[i], b = SineTable[size_t(i) + 1];
  return a + (b - a) * (x - int(x));
}

// Reads a table of LfoShapeTables, or RaisedCosineTable, at `phase` 0..1.
inline double ReadLfoTable(const std::array<float, kLfoTableSize + 1>& table, double phase) {
  const double x = phase * kLfoTableSize;
  const int i = x < kLfoTableSize ? int(x) : kLfoTableSize - 1;
  const double a = table[i], b = table[size_t(i) + 1];
  return a + (b - a) * (x - i);
}

// The last coefficient of 2^x between 0 and 1. With it the curve ends at 2, where the next octave
// begins: a step there would be heard wherever something moves around 0.
constexpr double kExp2Last = 1 - 0.6931471805599453 - 0.2402265069591007 - 0.05550410866482158;

// 2^x within 0.01 %; 0 below -20, and x counts as 20 above that. No branch: loops over it
// vectorise.
inline double FastExp2(double x) {
  const double clamped = x > 20 ? 20 : (x >= -20 ? x : -20);
  int n = int(clamped);
  n -= clamped < n;
  const double f = clamped - n;
  const double r = 1 + f * (0.6931471805599453 +
                            f * (0.2402265069591007 + f * (0.05550410866482158 + f * kExp2Last)));
  const double value = std::bit_cast<double>(std::bit_cast<int64_t>(r) + int64_t(n) * (1LL << 52));
  return x >= -20 ? value : 0;
}

// Multiplies each value by FastExp2 (exponent), four at a time: the compiler doesn't manage it with
// a loop over FastExp2.
ZARVINE_KERNEL void ScaleByExp2(double* values, const double* exponents, int count) {
  using Four = double __attribute__((vector_size(32)));
  using Bits = int64_t __attribute__((vector_size(32)));
  using Ints = int32_t __attribute__((vector_size(16)));
  int i = 0;
  for (; i + 4 <= count; i += 4) {
    Four x, value;
    std::memcpy(&x, exponents + i, sizeof(x));
    std::memcpy(&value, values + i, sizeof(value));
    const Four lowest = Four{} - 20, highest = Four{} + 20;
    const Four above = x >= lowest ? x : lowest, clamped = above > highest ? highest : above;
    Four whole = __builtin_convertvector(__builtin_convertvector(clamped, Ints), Four);
    whole = clamped < whole ? whole - 1 : whole;
    const Four f = clamped - whole;
    const Four r = 1 + f * (0.6931471805599453 +
                            f * (0.2402265069591007 + f * (0.05550410866482158 + f * kExp2Last)));
    const Four power = (Four)((Bits)(whole + (0x1.8p52 + 1023)) << 52);
    value = x >= lowest ? value * (r * power) : Four{};
    std::memcpy(values + i, &value, sizeof(value));
  }
  for (; i < count; ++i) values[i] *= FastExp2(exponents[i]);
}

inline double FastPow10(double x) { return FastExp2(x * 3.321928094887362); }

// For x > 0, within 0.06.
inline double FastLog2(double x) {
  const float bits = float(std::bit_cast<int32_t>(float(x)));
  return bits * 1.1920928955078125e-7f - 126.94269561767578f;
}

}  // namespace zarvine
