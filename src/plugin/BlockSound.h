#pragma once

#include <algorithm>
#include <cmath>

namespace zarvine {

// Loops over the samples of a block, written so that the compiler takes several at once.

// 0 for what is no number.
inline double FiniteOrZero(double x) { return x - x == 0 ? x : 0; }

inline void RemoveNonFinite(double* samples, int frames) {
  for (int i = 0; i < frames; ++i) samples[i] = FiniteOrZero(samples[i]);
}

inline void Add(const double* samples, double* sum, int frames) {
  for (int i = 0; i < frames; ++i) sum[i] += samples[i];
}

inline double Peak(const double* samples, int frames) {
  constexpr int kAtOnce = 8;
  double peaks[kAtOnce] = {};
  int i = 0;
  for (; i + kAtOnce <= frames; i += kAtOnce) {
    for (int k = 0; k < kAtOnce; ++k) {
      const double level = std::abs(samples[i + k]);
      peaks[k] = level > peaks[k] ? level : peaks[k];
    }
  }
  for (; i < frames; ++i) peaks[0] = std::max(peaks[0], std::abs(samples[i]));
  return *std::max_element(peaks, peaks + kAtOnce);
}

}  // namespace zarvine
