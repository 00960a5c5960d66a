#include "dsp/WaveSpan.h"

#include <cstring>

#include "dsp/FrameMath.h"
#include "dsp/HotLoops.h"

// Vectors only exist inside inlined code, so how a processor would pass them doesn't matter.
#pragma GCC diagnostic ignored "-Wpsabi"

namespace zarvine {

namespace {

// Eight frames are worked on at once.
using Floats = float __attribute__((vector_size(32)));
using Ints = int32_t __attribute__((vector_size(32)));
using Phases = uint32_t __attribute__((vector_size(32)));  // a cycle is 2^32
using Doubles = double __attribute__((vector_size(32)));   // half of them

struct Wave {
  double phase, ratio, leftGain, rightGain;
};

template <typename Vector>
ZARVINE_KERNEL Vector Load(const void* values) {
  Vector loaded;
  std::memcpy(&loaded, values, sizeof(loaded));
  return loaded;
}

ZARVINE_KERNEL Phases PhasesAt(const WaveSpan& span, const Wave& wave, int frame) {
  // Cycles added to this number lie in a double so that its lower half is their fraction.
  constexpr double kFractionBelow = 1.5 * (1 << 20);
  const double start = wave.phase + kFractionBelow;
  const auto four = [&](int i) {
    return (Phases)(start + wave.ratio * Load<Doubles>(span.travelled + i) +
                    Load<Doubles>(span.offsets + i));
  };
  return __builtin_shufflevector(four(frame), four(frame + 4), 0, 2, 4, 6, 8, 10, 12, 14);
}

// The value of a table with 2^bits entries at each phase; `offsets` lead to its first entry.
template <int bits>
ZARVINE_KERNEL Floats Read(const float* __restrict tables, const Phases& offsets,
                           const Phases& phases) {
  const Phases places = offsets + (phases >> (32 - bits));
  const Ints rest = (Ints)(phases & ((1u << (32 - bits)) - 1));
  // An entry and the next one in one load.
  const auto pair = [&](int i) {
    double both;
    std::memcpy(&both, tables + places[i], sizeof(both));
    return both;
  };
  const auto a = (Floats)Doubles{pair(0), pair(1), pair(4), pair(5)};
  const auto b = (Floats)Doubles{pair(2), pair(3), pair(6), pair(7)};
  const Floats entry = __builtin_shufflevector(a, b, 0, 2, 8, 10, 4, 6, 12, 14);
  const Floats next = __builtin_shufflevector(a, b, 1, 3, 9, 11, 5, 7, 13, 15);
  const Floats way = __builtin_convertvector(rest, Floats) * (1.0f / (1u << (32 - bits)));
  return entry + (next - entry) * way;
}

// read(phases, frame) gives the wave's values in eight frames.
template <typename Read>
ZARVINE_KERNEL void Add(const WaveSpan& span, const Wave& wave, Read read) {
  alignas(32) float values[WaveSpan::kMaxFrames];
  const int frames = span.frames;
  for (int i = 0; i < frames; i += 8) {
    const Floats eight = read(PhasesAt(span, wave, i), i);
    std::memcpy(values + i, &eight, sizeof(eight));
  }
  double* __restrict left = span.left;
  double* __restrict right = span.right;
  const double leftGain = wave.leftGain, rightGain = wave.rightGain;
  for (int i = 0; i < frames; ++i) left[i] += values[i] * leftGain;
  if (!right) return;
  for (int i = 0; i < frames; ++i) right[i] += values[i] * rightGain;
}

ZARVINE_KERNEL void AddSines(const WaveSpan& span, const Wave& wave) {
  Add(
      span, wave, [](const Phases& phases, int) __attribute__((always_inline)) {
        return Read<16>(SineTable.data(), Phases{}, phases);
      });
}

// `offsets` lead to the lower of the two tables between which `fractions` lie.
template <typename Fractions>
ZARVINE_KERNEL Floats ReadSaws(const float* saws, const Phases& offsets, const Fractions& fractions,
                               const Phases& phases) {
  const Floats low = Read<12>(saws, offsets, phases);
  const Floats high = Read<12>(saws + kSawTableSize, offsets, phases);
  return low + (high - low) * fractions;
}

ZARVINE_KERNEL void AddSaws(const WaveSpan& span, const Wave& wave, const AWTables& tables) {
  if (span.steady) {
    const SawMip mip = SawMip::For(span.increments[0] * wave.ratio);
    const float* saws = tables.SawTable(mip.index);
    const float fraction = float(mip.fraction);
    Add(
        span, wave, [=](const Phases& phases, int) __attribute__((always_inline)) {
          return ReadSaws(saws, Phases{}, fraction, phases);
        });
    return;
  }
  const float* saws = tables.SawTable(0);
  const double* increments = span.increments;
  const double ratio = wave.ratio;
  Add(
      span, wave, [=](const Phases& phases, int frame) __attribute__((always_inline)) {
        alignas(32) uint32_t offsets[8];
        alignas(32) float fractions[8];
        for (int i = 0; i < 8; ++i) {
          const SawMip mip = SawMip::For(increments[frame + i] * ratio);
          offsets[i] = uint32_t(mip.index * kSawTableSize);
          fractions[i] = float(mip.fraction);
        }
        return ReadSaws(saws, Load<Phases>(offsets), Load<Floats>(fractions), phases);
      });
}

}  // namespace

ZARVINE_HOT double WaveSpan::Begin() {
  steady = IsSteady(increments, frames);
  if (steady) {  // the sums need not wait for each other
    const double increment = frames > 0 ? increments[0] : 0;
    for (int i = 0; i < frames; ++i) travelled[i] = i * increment;
    return frames * increment;
  }
  double cycles = 0;
  for (int i = 0; i < frames; ++i) {
    travelled[i] = cycles;
    cycles += increments[i];
  }
  return cycles;
}

ZARVINE_HOT void AddSine(const WaveSpan& span, double phase, double ratio, double leftGain,
                         double rightGain) {
  AddSines(span, {phase, ratio, leftGain, rightGain});
}

ZARVINE_HOT void AddSaw(const WaveSpan& span, const AWTables& tables, double phase, double ratio,
                        double leftGain, double rightGain) {
  if (span.frames > 0) AddSaws(span, {phase, ratio, leftGain, rightGain}, tables);
}

void AddPulse(const WaveSpan& span, const AWTables& tables, double phase, double ratio,
              double width, double leftGain, double rightGain) {
  AddSaw(span, tables, phase + width, ratio, leftGain, rightGain);
  AddSaw(span, tables, phase, ratio, -leftGain, -rightGain);
  const double level = 2 * width - 1;
  for (int i = 0; i < span.frames; ++i) {
    span.left[i] += level * leftGain;
    if (span.right) span.right[i] += level * rightGain;
  }
}

}  // namespace zarvine
