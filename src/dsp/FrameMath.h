#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>

#include "dsp/HotLoops.h"

// Small loops over stretches of frames, written so that the compiler does several frames at once.
namespace zarvine {

// Sums of such numbers are exact while they stay below `most`, a power of two, so that they don't
// depend on how frames are split into stretches. The rounding is 2^-51 of that.
inline double RoundForSums(double x, double most = 1 << 11) { return (x + 3 * most) - 3 * most; }

// A fade from 0 to 1 that is level at both ends: corners would click.
ZARVINE_KERNEL double Smoothstep(double x) { return (3 - 2 * x) * x * x; }

// Whether all values are the same.
inline bool IsSteady(const double* values, int count) {
  uint64_t different = 0;
  const uint64_t first = count > 0 ? std::bit_cast<uint64_t>(values[0]) : 0;
  for (int i = 0; i < count; ++i) different |= std::bit_cast<uint64_t>(values[i]) ^ first;
  return different == 0;
}

// False when there is an infinity or a NaN: their exponent is all ones and spills over.
inline bool IsFinite(const double* values, int count) {
  constexpr uint64_t kExponent = 0x7ffull << 52, kOne = 1ull << 52;
  uint64_t spilled = 0;
  for (int i = 0; i < count; ++i)
    spilled |= (std::bit_cast<uint64_t>(values[i]) & kExponent) + kOne;
  return spilled >> 63 == 0;
}

// Infinities and NaNs become 0; they would stay in filters for ever.
inline void RemoveNonFinite(double* values, int count) {
  if (IsFinite(values, count)) return;
  for (int i = 0; i < count; ++i) {
    if (!std::isfinite(values[i])) values[i] = 0;
  }
}

// The largest size of finite values and of `peak`, which isn't negative.
double PeakOf(const double* values, int count, double peak);

void Amplify(const double* values, double gain, double* out, int count);

// What comes in from outside. Nobody plays a thousand times as loud as full scale: that is another
// program's fault, with which reverbs would ring for minutes and compressors stay shut. Returns the
// peak that is left.
inline double CleanInput(double* samples, int frames) {
  constexpr double kMost = 1000;
  const double peak = PeakOf(samples, frames, 0);
  if (peak <= kMost) return peak;
  for (int i = 0; i < frames; ++i) {
    if (!(std::abs(samples[i]) <= kMost)) samples[i] = 0;  // NaNs, too
  }
  return PeakOf(samples, frames, 0);
}

// What leaves either edition: filters at full resonance ring far louder than any ear should hear.
// Returns the peak that is left.
inline double LimitOutput(double* samples, int frames) {
  constexpr double kMost = 8;
  const double peak = PeakOf(samples, frames, 0);
  if (peak <= kMost) return peak;
  RemoveNonFinite(samples, frames);
  for (int i = 0; i < frames; ++i) samples[i] = std::min(std::max(samples[i], -kMost), kMost);
  return PeakOf(samples, frames, 0);
}

inline void Scale(double* values, const double* gains, int count) {
  for (int i = 0; i < count; ++i) values[i] *= gains[i];
}

inline void Add(double* values, const double* more, int count) {
  for (int i = 0; i < count; ++i) values[i] += more[i];
}

// Each value becomes itself plus `feedback` times the result before it; returns the last result.
// Done four at a time, so that only every fourth one waits for the one before.
inline double FeedBack(double* values, int count, double feedback, double last) {
  const double f2 = feedback * feedback, f3 = f2 * feedback, f4 = f2 * f2;
  int i = 0;
  for (; i + 4 <= count; i += 4) {
    double* const x = values + i;
    const double b = x[1] + feedback * x[0];
    const double c = x[2] + feedback * b;
    const double d = x[3] + feedback * c;
    x[0] += feedback * last;
    x[1] = b + f2 * last;
    x[2] = c + f3 * last;
    x[3] = last = d + f4 * last;
  }
  for (; i < count; ++i) values[i] = last = values[i] + feedback * last;
  return last;
}

constexpr double kGainPart = 0.01;  // of its way that a gain goes in each frame

// A control that follows its target by a fixed part of the way each frame. Unset, it takes the
// first target as it is.
struct SmoothedControl {
  static constexpr double kUnset = -1e9;
  static constexpr double kSettled = 1e-6;
  double value = kUnset;

  void Reset() { value = kUnset; }

  // Writes its way to the target. Within `settled` of it there is nothing left to do.
  void Follow(double target, double part, double* out, int count, double settled = kSettled) {
    if (value == kUnset) value = target;
    int i = 0;
    // Four at a time while it is far away, so that only every fourth waits for the one before.
    const double k1 = 1 - part, k2 = k1 * k1, k3 = k2 * k1, k4 = k2 * k2;
    double way = value - target;
    for (; i + 4 <= count && std::abs(way * k4) >= settled; i += 4) {
      out[i] = target + way * k1;
      out[i + 1] = target + way * k2;
      out[i + 2] = target + way * k3;
      out[i + 3] = target + (way *= k4);
    }
    if (i > 0) value = out[i - 1];
    for (; i < count && value != target; ++i) {
      value += (target - value) * part;
      if (std::abs(target - value) < settled) value = target;
      out[i] = value;
    }
    std::fill(out + i, out + count, target);
  }

  // The same with a target for each frame, in place.
  void Follow(double* targets, double part, int count) {
    if (count <= 0) return;
    if (value == kUnset) value = targets[0];
    if (value == targets[0] && IsSteady(targets, count)) return;
    const double last = targets[count - 1];
    for (int i = 0; i < count; ++i) targets[i] *= part;
    value = FeedBack(targets, count, 1 - part, value);
    // Rounding would keep it from ever getting there, and what depends on it from resting.
    if (std::abs(last - value) < 1e-12 * (1 + std::abs(last))) value = last;
  }
};

// A control that moves to each new target in a straight line. Unset, it takes the first one as it
// is.
struct Glide {
  double value = SmoothedControl::kUnset, step = 0;

  // `frames`: until it is there. A new target may come earlier.
  void Aim(double target, int frames, bool jumps = false) {
    const double way = target - value;
    if (jumps || value == SmoothedControl::kUnset || std::abs(way) < 1e-9) value = target;
    step = (target - value) / frames;
  }
  double At(int frame) const { return value + frame * step; }  // from now
  void Pass(int frames) { value = At(frames); }
};

}  // namespace zarvine
