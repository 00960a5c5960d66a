#include "engine/fx/DriveCurves.h"

#include <cmath>
#include <cstdint>
#include <cstring>
#include <initializer_list>

#include "dsp/HotLoops.h"

namespace zarvine {

namespace {

using Four = double __attribute__((vector_size(32)));
using Bits = int64_t __attribute__((vector_size(32)));

constexpr double kWhole = 0x1.8p52;  // added, it rounds to whole numbers, which end the bits

ZARVINE_KERNEL Four Magnitude(const Four& x) { return x < 0 ? -x : x; }

// A polynomial by its factors, the highest power's first.
ZARVINE_KERNEL Four Sum(const Four& x, std::initializer_list<double> factors) {
  Four sum{};
#pragma GCC unroll 16
  for (double factor : factors) sum = sum * x + factor;
  return sum;
}

// e^x, from -40 to 0.
ZARVINE_KERNEL Four Exp(const Four& x) {
  const Four shifted = x * M_LOG2E + kWhole, whole = shifted - kWhole;
  const Four rest = (x * M_LOG2E - whole) * M_LN2;
  const Four power = (Four)((Bits)(whole + (kWhole + 1023)) << 52);
  return power * Sum(rest, {1.0 / 39916800, 1.0 / 3628800, 1.0 / 362880, 1.0 / 40320, 1.0 / 5040,
                            1.0 / 720, 1.0 / 120, 1.0 / 24, 1.0 / 6, 1.0 / 2, 1.0, 1.0});
}

// From 1 to 2, by the series for (x - root 2) / (x + root 2).
ZARVINE_KERNEL Four LogOfMantissa(const Four& x) {
  const Four z = (x - M_SQRT2) / (x + M_SQRT2);
  return M_LN2 / 2 + 2 * z *
                         Sum(z * z, {1.0 / 17, 1.0 / 15, 1.0 / 13, 1.0 / 11, 1.0 / 9, 1.0 / 7,
                                     1.0 / 5, 1.0 / 3, 1.0});
}

template <typename F>
ZARVINE_KERNEL void ForEachFour(const double* u, double* value, double* integral, int count,
                                F&& curve) {
  for (int i = 0; i < count; i += 4) {
    Four x, y, sum;
    std::memcpy(&x, u + i, sizeof(x));
    curve(x, y, sum);
    std::memcpy(value + i, &y, sizeof(y));
    std::memcpy(integral + i, &sum, sizeof(sum));
  }
}

}  // namespace

ZARVINE_HOT void SoftCurve(const double* u, double* value, double* integral, int count) {
  ForEachFour(u, value, integral, count, [](const Four& x, Four& y, Four& sum) {
    const Four size = Magnitude(x), most = Four{} + 20;
    const Four small = Exp(-2 * (size > most ? most : size));
    const Four tanh = (1 - small) / (1 + small);
    y = x < 0 ? -tanh : tanh;
    sum = size + LogOfMantissa(1 + small);
  });
}

ZARVINE_HOT void ValveCurve(const double* u, double* value, double* integral, int count) {
  ForEachFour(u, value, integral, count, [](const Four& x, Four& y, Four& sum) {
    const Four size = Magnitude(x), above = size + 1;
    y = x / above;
    constexpr int64_t kMantissa = (int64_t(1) << 52) - 1, kOne = int64_t(1023) << 52;
    const Bits bits = (Bits)above;
    const Four octaves = (Four)((bits >> 52) + (Bits)(Four{} + kWhole)) - (kWhole + 1023);
    sum = size - octaves * M_LN2 - LogOfMantissa((Four)((bits & kMantissa) | kOne));
  });
}

ZARVINE_HOT void HardCurve(const double* u, double* value, double* integral, int count) {
  ForEachFour(u, value, integral, count, [](const Four& x, Four& y, Four& sum) {
    const Four one = Four{} + 1, size = Magnitude(x);
    y = x > one ? one : x < -one ? -one : x;
    sum = size > one ? size - 0.5 : x * x / 2;
  });
}

ZARVINE_HOT void FuzzCurve(const double* u, double* value, double* integral, int count) {
  ForEachFour(u, value, integral, count, [](const Four& x, Four& y, Four& sum) {
    const Four halves = x * (0.5 / M_PI) + kWhole;
    const Four rest = x / 2 - (halves - kWhole) * M_PI, square = rest * rest;
    const Bits turned = (Bits)halves << 63;  // each other half of a turn
    const Four sine =
        rest * Sum(square, {1.0 / 355687428096000, -1.0 / 1307674368000, 1.0 / 6227020800,
                            -1.0 / 39916800, 1.0 / 362880, -1.0 / 5040, 1.0 / 120, -1.0 / 6, 1.0});
    const Four cosine = Sum(
        square, {-1.0 / 6402373705728000, 1.0 / 20922789888000, -1.0 / 87178291200, 1.0 / 479001600,
                 -1.0 / 3628800, 1.0 / 40320, -1.0 / 720, 1.0 / 24, -1.0 / 2, 1.0});
    y = (Four)((Bits)(1.5 * sine) ^ turned);
    sum = (Four)((Bits)(-3 * cosine) ^ turned);
  });
}

}  // namespace zarvine
