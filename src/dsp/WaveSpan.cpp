#include "dsp/WaveSpan.h"

#include "dsp/HotLoops.h"

namespace zarvine {

namespace {

// Whole cycles that keep a phase positive, so that rounding towards 0 rounds it down.
constexpr int kAhead = 1024;

struct Wave {
  double phase, ratio, leftGain, rightGain;
};

// Where a phase lies in a table of `size` (a power of two) entries that covers a cycle.
struct TablePlace {
  int index;
  double rest;
};
ZARVINE_KERNEL TablePlace Place(double phase, int size) {
  const double x = phase * size;
  const int i = int(x);
  return {i & (size - 1), x - i};
}

ZARVINE_KERNEL double Between(const float* __restrict table, int i, double rest) {
  return table[i] + (double(table[i + 1]) - table[i]) * rest;
}

// read(phase, frame) is the wave's value. The compiler does several frames at once, as long as the
// loop has no branches and tables are read by index through __restrict pointers.
template <typename Read>
ZARVINE_KERNEL void Add(const WaveSpan& span, Wave wave, Read read) {
  const double* __restrict travelled = span.travelled;
  const double* __restrict offsets = span.offsets;
  double* __restrict left = span.left;
  double* __restrict right = span.right;
  wave.phase += kAhead;
  const int frames = span.frames;
  for (int i = 0; i < frames; ++i) {
    const double value = read(wave.phase + wave.ratio * travelled[i] + offsets[i], i);
    left[i] += value * wave.leftGain;
    right[i] += value * wave.rightGain;
  }
}

ZARVINE_KERNEL void AddSines(const WaveSpan& span, const Wave& wave) {
  const float* __restrict table = SineTable.data();
  Add(span, wave, [table](double phase, int) {
    const TablePlace place = Place(phase, kSineTableSize);
    return Between(table, place.index, place.rest);
  });
}

ZARVINE_KERNEL void AddSaws(const WaveSpan& span, const Wave& wave, const AWTables& tables) {
  const float* __restrict saws = tables.SawTable(0);
  const auto saw = [saws](double phase, const SawMip& mip) {
    const TablePlace place = Place(phase, kSawTableSize);
    const int low = mip.index * kSawTableSize + place.index;
    const double a = Between(saws, low, place.rest);
    const double b = Between(saws, low + kSawTableSize, place.rest);
    return a + (b - a) * mip.fraction;
  };
  const double* __restrict increments = span.increments;
  SawMip mip;
  mip.Update(increments[0] * wave.ratio);
  if (span.steady) {
    Add(span, wave, [=](double phase, int) { return saw(phase, mip); });
  } else {
    Add(span, wave, [=, ratio = wave.ratio](double phase, int i) {
      return saw(phase, SawMip::For(increments[i] * ratio));
    });
  }
}

void SinesAnywhere(const WaveSpan& span, const Wave& wave) { AddSines(span, wave); }
ZARVINE_AVX2 void SinesAvx2(const WaveSpan& span, const Wave& wave) { AddSines(span, wave); }
const auto addSines = HasAvx2() ? SinesAvx2 : SinesAnywhere;

void SawsAnywhere(const WaveSpan& span, const Wave& wave, const AWTables& tables) {
  AddSaws(span, wave, tables);
}
ZARVINE_AVX2 void SawsAvx2(const WaveSpan& span, const Wave& wave, const AWTables& tables) {
  AddSaws(span, wave, tables);
}
const auto addSaws = HasAvx2() ? SawsAvx2 : SawsAnywhere;

}  // namespace

double WaveSpan::Begin() {
  double cycles = 0;
  steady = true;
  for (int i = 0; i < frames; ++i) {
    travelled[i] = cycles;
    cycles += increments[i];
    steady = steady && increments[i] == increments[0];
  }
  return cycles;
}

void AddSine(const WaveSpan& span, double phase, double ratio, double leftGain, double rightGain) {
  addSines(span, {phase, ratio, leftGain, rightGain});
}

void AddSaw(const WaveSpan& span, const AWTables& tables, double phase, double ratio,
            double leftGain, double rightGain) {
  if (span.frames > 0) addSaws(span, {phase, ratio, leftGain, rightGain}, tables);
}

void AddPulse(const WaveSpan& span, const AWTables& tables, double phase, double ratio,
              double width, double leftGain, double rightGain) {
  AddSaw(span, tables, phase + width, ratio, leftGain, rightGain);
  AddSaw(span, tables, phase, ratio, -leftGain, -rightGain);
  const double level = 2 * width - 1;
  for (int i = 0; i < span.frames; ++i) {
    span.left[i] += level * leftGain;
    span.right[i] += level * rightGain;
  }
}

}  // namespace zarvine
