#include "dsp/WaveSpan.h"

#include <cmath>
#include <cstring>
#include <numbers>

#include "dsp/FrameMath.h"
#include "dsp/HotLoops.h"
#include "dsp/Slots.h"

namespace zarvine {

namespace {

// Eight frames are worked on at once.
using Floats = float __attribute__((vector_size(32)));
using Ints = int32_t __attribute__((vector_size(32)));
using Phases = uint32_t __attribute__((vector_size(32)));  // a cycle is 2^32
using Doubles = double __attribute__((vector_size(32)));   // half of them
using FourFloats = float __attribute__((vector_size(16)));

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
  const auto four = [&](int i) __attribute__((always_inline)) {
    return (Phases)((wave.phase + wave.ratio * Load<Doubles>(span.travelled + i)) +
                    (Load<Doubles>(span.offsets + i) + kFractionBelow));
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

// 0..1 as parts of a cycle.
ZARVINE_KERNEL Phases PhasesOf(const Floats& cycles) {
  return (Phases) __builtin_convertvector(cycles * (1 << 24), Ints) << 8;
}
ZARVINE_KERNEL Floats CyclesOf(const Phases& phases) {
  return __builtin_convertvector((Ints)(phases >> 8), Floats) * (1.0f / (1 << 24));
}

// Reads eight values of the tables that belong to the waves' pitch: two neighbours, mixed.
template <typename Fractions>
struct TableReader {
  const float *saws, *slopes, *curves;
  Phases indices;
  Fractions fractions;

  template <int bits, int stride>
  ZARVINE_KERNEL Floats Read(const float* tables, const Phases& phases) const {
    const Phases offsets = indices * uint32_t(stride);
    const Floats low = zarvine::Read<bits>(tables, offsets, phases);
    const Floats high = zarvine::Read<bits>(tables + stride, offsets, phases);
    return low + (high - low) * fractions;
  }
  ZARVINE_KERNEL Floats Saw(const Phases& phases) const {
    return Read<12, kSawTableSize>(saws, phases);
  }
  ZARVINE_KERNEL Floats Slope(const Phases& phases) const {
    return Read<11, AWTables::kCornerTableStride>(slopes, phases);
  }
  ZARVINE_KERNEL Floats Curve(const Phases& phases) const {
    return Read<11, AWTables::kCornerTableStride>(curves, phases);
  }
};

// draw(reader, phases, frame) gives the wave's values in eight frames.
template <typename Draw>
ZARVINE_KERNEL void AddFromTables(const WaveSpan& span, const Wave& wave, const AWTables& tables,
                                  Draw draw) {
  if (span.steady) {
    const SawMip mip = SawMip::For(span.increments[0] * wave.ratio);
    const TableReader<float> reader{tables.SawTable(mip.index), tables.SlopeTable(mip.index),
                                    tables.CurveTable(mip.index), Phases{}, float(mip.fraction)};
    Add(
        span, wave, [=](const Phases& phases, int frame) __attribute__((always_inline)) {
          return draw(reader, phases, frame);
        });
    return;
  }
  const float *saws = tables.SawTable(0), *slopes = tables.SlopeTable(0);
  const float* curves = tables.CurveTable(0);
  const double* increments = span.increments;
  const double ratio = wave.ratio;
  Add(
      span, wave, [=](const Phases& phases, int frame) __attribute__((always_inline)) {
        alignas(32) uint32_t indices[8];
        alignas(32) float fractions[8];
        for (int i = 0; i < 8; ++i) {
          const SawMip mip = SawMip::For(increments[frame + i] * ratio);
          indices[i] = uint32_t(mip.index);
          fractions[i] = float(mip.fraction);
        }
        return draw(TableReader<Floats>{saws, slopes, curves, Load<Phases>(indices),
                                        Load<Floats>(fractions)},
                    phases, frame);
      });
}

ZARVINE_KERNEL Floats FloatsAt(const double* values) {
  const auto four = [&](int i) {
    return __builtin_convertvector(Load<Doubles>(values + i), FourFloats);
  };
  return __builtin_shufflevector(four(0), four(4), 0, 1, 2, 3, 4, 5, 6, 7);
}

// The parts of the cycle in which the halves of a wave pass.
struct Width {
  Floats first, second;
};

// The same with the pulse widths of the frames: draw(reader, phases, width).
template <typename Draw>
ZARVINE_KERNEL void AddBent(const WaveSpan& span, const Wave& wave, const AWTables& tables,
                            Draw draw) {
  const double* widths = span.widths;
  AddFromTables(
      span, wave, tables,
      [=](const auto& reader, const Phases& phases, int frame) __attribute__((always_inline)) {
        const Floats first = FloatsAt(widths + frame);
        return draw(reader, phases, Width{first, 1 - first});
      });
}

// Read by its formula; only what its two kinks would alias is taken out.
ZARVINE_KERNEL void AddBentSines(const WaveSpan& span, const Wave& wave, const AWTables& tables) {
  const double *widths = span.widths, *increments = span.increments;
  const float ratio = float(wave.ratio);
  AddFromTables(
      span, wave, tables,
      [=](const auto& reader, const Phases& phases, int frame) __attribute__((always_inline)) {
        const Floats first = FloatsAt(widths + frame), second = 1 - first;
        const Floats x = CyclesOf(phases);
        const Floats bent = x < first ? x / (2 * first) : 0.5f + (x - first) / (2 * second);
        const auto kink = [&](const Phases& from) __attribute__((always_inline)) {
          const Floats at = CyclesOf(from);
          return reader.Slope(from) - (at - at * at) / 2 + 1 / 12.0f;
        };
        // A half that is shorter than a frame is hit or missed, whatever its kinks.
        const Floats shorter = first < second ? first : second;
        const Floats framesLong = shorter / (FloatsAt(increments + frame) * ratio + 1e-9f);
        const Floats share = framesLong < 1 ? framesLong * framesLong : Floats{} + 1;
        return Read<16>(SineTable.data(), Phases{}, PhasesOf(bent)) +
               share * float(std::numbers::pi) * (1 / first - 1 / second) *
                   (kink(phases) + kink(phases - PhasesOf(first)));
      });
}

// A rising saw whose halves have slopes of their own.
template <typename Reader>
ZARVINE_KERNEL Floats BentSaw(const Reader& reader, const Phases& phases, const Width& width) {
  const Floats bend = 1 / width.first - 1 / width.second;
  return reader.Saw(phases) + 0.5f - width.first +
         bend * (reader.Slope(phases) - reader.Slope(phases - PhasesOf(width.first)));
}

// 2 x^2 - 1, each half in its own time.
template <typename Reader>
ZARVINE_KERNEL Floats BentRamp(const Reader& reader, const Phases& phases, const Width& width) {
  const Phases later = phases - PhasesOf(width.first);
  const Floats a = 1 / width.first, b = 1 / width.second;
  return reader.Saw(phases) + (width.first + 7 * width.second) / 6 - 1 -
         2 * b * reader.Slope(phases) + (b - a) * reader.Slope(later) +
         (a * a - b * b) * (reader.Curve(phases) - reader.Curve(later));
}

}  // namespace

ZARVINE_HOT double WaveSpan::Begin() {
  // Whole cycles can't be heard. Deep modulation asks for thousands in a frame: their sum isn't
  // exact.
  const auto part = [](double increment) {
    return RoundForSums(increment < 1 ? increment : increment - std::floor(increment));
  };
  steady = IsSteady(increments, frames);
  if (steady) {  // the sums need not wait for each other
    const double increment = frames > 0 ? part(increments[0]) : 0;
    for (int i = 0; i < frames; ++i) travelled[i] = i * increment;
    return frames * increment;
  }
  double cycles = 0;
  for (int i = 0; i < frames; ++i) {
    travelled[i] = cycles;
    cycles += part(increments[i]);
  }
  return cycles;
}

ZARVINE_HOT void AddWave(const WaveSpan& span, const AWTables& tables, int waveform, double phase,
                         double ratio, double leftGain, double rightGain) {
  if (span.frames <= 0) return;
  const bool falls = waveform == kWaveSawDown;
  const Wave wave{phase, ratio, falls ? -leftGain : leftGain, falls ? -rightGain : rightGain};
  switch (waveform) {
    case kWaveSine:
      if (span.widths) {
        AddBentSines(span, wave, tables);
        break;
      }
      Add(
          span, wave, [](const Phases& phases, int) __attribute__((always_inline)) {
            return Read<16>(SineTable.data(), Phases{}, phases);
          });
      break;
    case kWaveTriangle:
      AddBent(
          span, wave, tables,
          [](const auto& reader, const Phases& phases, const Width& width)
              __attribute__((always_inline)) {
                return 2 / (width.first * width.second) *
                       (reader.Slope(phases) - reader.Slope(phases - PhasesOf(width.first)));
              });
      break;
    case kWaveSawUp:
    case kWaveSawDown:
      if (span.widths) {
        AddBent(
            span, wave, tables,
            [](const auto& reader, const Phases& phases, const Width& width)
                __attribute__((always_inline)) { return BentSaw(reader, phases, width); });
      } else {
        AddFromTables(
            span, wave, tables,
            [](const auto& reader, const Phases& phases, int)
                __attribute__((always_inline)) { return reader.Saw(phases); });
      }
      break;
    case kWaveSquare:
      AddBent(
          span, wave, tables,
          [](const auto& reader, const Phases& phases, const Width& width)
              __attribute__((always_inline)) {
                return reader.Saw(phases + PhasesOf(width.first)) - reader.Saw(phases) +
                       2 * width.first - 1;
              });
      break;
    case kWaveExpRampUp:
      AddBent(
          span, wave, tables,
          [](const auto& reader, const Phases& phases, const Width& width)
              __attribute__((always_inline)) { return BentRamp(reader, phases, width); });
      break;
    case kWaveExpRampDown:
      AddBent(
          span, wave, tables,
          [](const auto& reader, const Phases& phases, const Width& width)
              __attribute__((always_inline)) {
                return BentRamp(reader, phases, width) - 2 * BentSaw(reader, phases, width);
              });
      break;
  }
}

}  // namespace zarvine
