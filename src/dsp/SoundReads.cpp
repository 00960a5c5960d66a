#include "dsp/SoundReads.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstring>

#include "dsp/HotLoops.h"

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

// `width`: of the band that passes, 1 for all that the frames can hold.
SincTable MakeSinc(double width) {
  constexpr double kShape = 7;  // of the window: steeper slopes leave more of the images
  SincTable table;
  for (int r = 0; r <= kRows; ++r) {
    double row[kSincFrames], sum = 0;
    for (int i = 0; i < kSincFrames; ++i) {
      const double x = i - kSincBefore - double(r) / kRows, edge = x / (kSincFrames / 2);
      const double angle = M_PI * width * x;
      const double sinc = std::abs(x) < 1e-12 ? 1 : std::sin(angle) / angle;
      row[i] = sinc * Bessel(kShape * std::sqrt(std::max(0.0, 1 - edge * edge)));
      sum += row[i];
    }
    for (int i = 0; i < kSincFrames; ++i) table[size_t(r)][size_t(i)] = float(row[i] / sum);
  }
  return table;
}

alignas(64) const SincTable sincTable = MakeSinc(1);
alignas(64) const SincTable softTable = MakeSinc(0.7);

ZARVINE_KERNEL const float* Row(const SincTable& table, double fraction) {
  return table[size_t(fraction * kRows + 0.5)].data();
}

// The sound at a place as four numbers to add up.
ZARVINE_KERNEL Floats Weigh(const float* around, const float* row) {
  const Eight sum =
      Load<Eight>(around) * Load<Eight>(row) + Load<Eight>(around + 8) * Load<Eight>(row + 8);
  return __builtin_shufflevector(sum, sum, 0, 1, 2, 3) +
         __builtin_shufflevector(sum, sum, 4, 5, 6, 7);
}

ZARVINE_KERNEL Floats Weigh(const SoundPiece& piece, double place) {
  const double index = place * piece.scale;
  const int whole = int(index);
  return Weigh(piece.frames + (whole - piece.first - kSincBefore),
               Row(piece.soft ? softTable : sincTable, index - whole));
}

// `weigh` gives the sound at a place.
template <typename Weigher>
ZARVINE_KERNEL void Add(const Weigher& weigh, const double* places, const double* gains,
                        double* out, int count) {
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

constexpr int kPoints = 32;

struct Wave {
  double offsets[kPoints], values[kPoints], energy;
};

// How much the sound from several starts on is like a wave: the products of both, and its own
// energies.
struct Matches {
  static constexpr int kMost = 520;  // of the longest grain, in eights
  double products[kMost], energies[kMost];
};

ZARVINE_KERNEL void Match(const float* sound, double start, const Wave& wave, Matches& matches,
                          int index) {
  Doubles product = {}, energy = {};
  for (int i = 0; i < kPoints; i += 4) {
    const Doubles value = ReadLines(sound, start + Load<Doubles>(wave.offsets + i));
    product += value * Load<Doubles>(wave.values + i);
    energy += value * value;
  }
  matches.products[index] = product[0] + product[1] + product[2] + product[3];
  matches.energies[index] = energy[0] + energy[1] + energy[2] + energy[3];
}

// The same for many starts that are a frame apart, eight at a time: each point then reads frames
// that lie side by side.
ZARVINE_KERNEL void MatchRow(const float* sound, double start, const Wave& wave, Matches& matches,
                             int count) {
  using EightDoubles = double __attribute__((vector_size(64)));
  const float* frames[kPoints];
  double parts[kPoints];
  for (int i = 0; i < kPoints; ++i) {
    const double place = start + wave.offsets[i];
    frames[i] = sound + int(place);
    parts[i] = place - int(place);
  }
  for (int k = 0; k < count; k += 8) {
    EightDoubles product = {}, energy = {};
    for (int i = 0; i < kPoints; ++i) {
      const auto from = __builtin_convertvector(Load<Eight>(frames[i] + k), EightDoubles);
      const auto to = __builtin_convertvector(Load<Eight>(frames[i] + k + 1), EightDoubles);
      const EightDoubles value = from + (to - from) * parts[i];
      product += value * wave.values[i];
      energy += value * value;
    }
    std::memcpy(matches.products + k, &product, sizeof(product));
    std::memcpy(matches.energies + k, &energy, sizeof(energy));
  }
}

}  // namespace

double ReadSound(const float* around, double fraction) {
  const Floats x = Weigh(around, Row(sincTable, fraction));
  return (x[0] + x[2]) + (x[1] + x[3]);
}

double ReadSound(const SoundPiece& piece, double place) {
  const Floats x = Weigh(piece, place);
  return (x[0] + x[2]) + (x[1] + x[3]);
}

ZARVINE_HOT void AddReads(const SoundPiece& piece, const double* places, const double* gains,
                          double* out, int count) {
  const SoundPiece sound = piece;  // which nothing that is written can change
  const auto weighAny = [&](double place) __attribute__((always_inline)) {
    return Weigh(sound, place);
  };
  // Most heads read the sound as it is.
  const auto weighWhole = [frames = sound.frames](double place) __attribute__((always_inline)) {
    const int whole = int(place);
    return Weigh(frames + whole - kSincBefore, Row(sincTable, place - whole));
  };
  if (sound.scale == 1 && sound.first == 0 && !sound.soft)
    Add(weighWhole, places, gains, out, count);
  else
    Add(weighAny, places, gains, out, count);
}

ZARVINE_HOT double FindWave(const float* wanted, double place, const float* sound, double target,
                            double length) {
  Wave wave;
  wave.energy = 0;
  for (int i = 0; i < kPoints; ++i) wave.offsets[i] = (i + 0.5) * length / kPoints;
  for (int i = 0; i < kPoints; i += 4) {
    const Doubles values = ReadLines(wanted, place + Load<Doubles>(wave.offsets + i));
    std::memcpy(wave.values + i, &values, sizeof(values));
  }
  for (double value : wave.values) wave.energy += value * value;

  const double reach = std::abs(length) / 2, coarse = std::max(std::floor(reach / 16), 1.0);
  double best = target, bestScore = -2;
  Matches matches;
  // Among equal places the first one counts.
  const auto choose = [&](double start, double step, int count) __attribute__((always_inline)) {
    double scores[Matches::kMost];
    for (int k = 0; k < count; ++k) {
      const double energies = wave.energy * matches.energies[k];
      const bool silent = wave.energy <= 1e-12 || matches.energies[k] <= 1e-12;
      scores[k] = (silent ? 0 : matches.products[k] / std::sqrt(energies)) -
                  std::abs(start + k * step - target) * 0.002 / reach;
    }
    for (int k = 0; k < count; ++k) {
      if (scores[k] <= bestScore) continue;
      bestScore = scores[k];
      best = start + k * step;
    }
  };
  Match(sound, target, wave, matches, 0);
  choose(target, 0, 1);
  const int steps = int(2 * reach / coarse) + 1;
  for (int k = 0; k < steps; ++k) Match(sound, target - reach + k * coarse, wave, matches, k);
  choose(target - reach, coarse, steps);
  const double start = best - coarse;
  const int frames = int(2 * coarse) + 1;
  MatchRow(sound, start, wave, matches, frames);
  choose(start, 1, frames);
  return best;
}

}  // namespace zarvine
