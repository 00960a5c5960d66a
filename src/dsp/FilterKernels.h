#pragma once

#include <cstdint>

#include "dsp/DspTables.h"
#include "dsp/HotLoops.h"
#include "dsp/MultiModeFilter.h"
#include "dsp/ReferenceRate.h"

// The arithmetic of MultiModeFilter, written once for a single channel (V = double) and for several
// voices side by side (V = FilterLanes). `State` is any record with MultiModeFilter's field names.
// Everything is inlined into its callers, which are compiled for more than one kind of processor.

namespace zarvine::filter {

constexpr int kLanes = 4;
using FilterLanes = double __attribute__((vector_size(kLanes * 8)));
using LaneMask = int64_t __attribute__((vector_size(kLanes * 8)));
// For processors with registers for twice as many.
using WideLanes = double __attribute__((vector_size(kLanes * 16)));
using WideMask = int64_t __attribute__((vector_size(kLanes * 16)));

ZARVINE_KERNEL bool Any(bool condition) { return condition; }
ZARVINE_KERNEL bool Any(const LaneMask& m) {
  const auto half = __builtin_shufflevector(m, m, 0, 1) | __builtin_shufflevector(m, m, 2, 3);
  return (half[0] | half[1]) != 0;
}
ZARVINE_KERNEL bool Any(const WideMask& m) {
  return Any(__builtin_shufflevector(m, m, 0, 1, 2, 3) | __builtin_shufflevector(m, m, 4, 5, 6, 7));
}

template <class V>
ZARVINE_KERNEL V Min(const V& a, const V& b) {
  return a < b ? a : b;
}
template <class V>
ZARVINE_KERNEL V Max(const V& a, const V& b) {
  return a > b ? a : b;
}
template <class V>
ZARVINE_KERNEL V Abs(const V& x) {
  return x < 0.0 ? -x : x;
}

constexpr double kLargestFinite = 1.7976931348623157e308;
constexpr double kBlownUp = 1e6;  // no signal gets there: the filter has lost its footing

// True for what is too large and for NaN.
template <class V>
ZARVINE_KERNEL auto Exceeds(const V& x, double limit) {
  return !(Abs(x) <= limit);
}

template <class V>
ZARVINE_KERNEL V SoftClip(const V& x, double level) {
  const V square = x * x;
  const double l2 = level * level;
  const V limit = x < 0.0 ? V{} - level : V{} + level;
  return square >= 9.0 * l2 ? limit : x * (27.0 * l2 + square) / (27.0 * l2 + 9.0 * square);
}

// The same for the filter's stages: most signals are quiet, and there two terms do without the
// division.
template <class V>
ZARVINE_KERNEL V ClipStage(const V& x, double level, double quietSquare) {
  const V square = x * x;
  const V quiet = x - 8.0 / (27.0 * level * level) * x * square;
  const auto loud = square >= quietSquare;
  if (!Any(loud)) return quiet;
  return loud ? SoftClip(x, level) : quiet;
}
template <class V>
ZARVINE_KERNEL V ClipLadder(const V& x) {
  return ClipStage(x, 2.5, 0.36);
}
template <class V>
ZARVINE_KERNEL V ClipInput(const V& x) {
  return ClipStage(x, 2.0, 0.09);
}

// tan(pi * ratio) for 0 <= ratio < 0.5, to 14 digits: the tangent of half the angle from two short
// series, doubled. Frequencies from half the sample rate up count as just below it.
template <class V>
ZARVINE_KERNEL V Prewarp(const V& ratio) {
  const V angle = Min(ratio, V{} + 0.4999) * (3.14159265358979323846 / 2);
  const V x = angle * angle;
  const V sine =
      angle *
      (1.0 +
       x * (-1.0 / 6 +
            x * (1.0 / 120 +
                 x * (-1.0 / 5040 + x * (1.0 / 362880 + x * (-1.0 / 39916800 +
                                                             x * (1.0 / 6227020800 +
                                                                  x * (-1.0 / 1307674368000))))))));
  const V cosine =
      1.0 +
      x * (-1.0 / 2 +
           x * (1.0 / 24 + x * (-1.0 / 720 +
                                x * (1.0 / 40320 + x * (-1.0 / 3628800 +
                                                        x * (1.0 / 479001600 +
                                                             x * (-1.0 / 87178291200 +
                                                                  x * (1.0 / 20922789888000))))))));
  return 2.0 * sine * cosine / (cosine * cosine - sine * sine);
}

// FastLog2 for one value or several.
ZARVINE_KERNEL double Log2(double x) { return FastLog2(x); }
template <class Floats, class Ints, class V>
ZARVINE_KERNEL V Log2Lanes(const V& x) {
  const Floats bits = __builtin_convertvector(Ints(__builtin_convertvector(x, Floats)), Floats);
  return __builtin_convertvector(bits * 1.1920928955078125e-7f - 126.94269561767578f, V);
}
ZARVINE_KERNEL FilterLanes Log2(const FilterLanes& x) {
  using Floats = float __attribute__((vector_size(kLanes * 4)));
  using Ints = int32_t __attribute__((vector_size(kLanes * 4)));
  return Log2Lanes<Floats, Ints>(x);
}
ZARVINE_KERNEL WideLanes Log2(const WideLanes& x) {
  using Floats = float __attribute__((vector_size(kLanes * 8)));
  using Ints = int32_t __attribute__((vector_size(kLanes * 8)));
  return Log2Lanes<Floats, Ints>(x);
}

// Straight lines over the cutoff's decades: 1.5 at 1 Hz, 1 at 2 kHz, 0.705 at 9 kHz, 0.7165 at
// 15.5 kHz, 0.84 at 20 kHz.
template <class V>
ZARVINE_KERNEL V LadderResonanceCompensation(const V& cutoffHz) {
  const V decades = Log2(cutoffHz) * 0.3010299956639812;
  const V low = 1.5 - 0.5 * 0.3029357497479708 * decades;
  const V middle = 1.0 - 0.295 * 1.530895350325946 * (decades - 3.30102999566);
  const V high = 0.705 + 0.0115 * 4.235689538354674 * (decades - 3.95424250944);
  const V top = 0.7165 + 0.1235 * 9.033552600213895 * (decades - 4.19033157604);
  const V lower = cutoffHz < 2000.0 ? low : middle;
  const V upper = cutoffHz < 15500.0 ? high : top;
  const V inside = cutoffHz < 9000.0 ? lower : upper;
  const V limited = cutoffHz < 20000.0 ? inside : V{} + 0.84;
  return cutoffHz > 1.0 ? limited : V{} + 1.5;
}

// -- LDDR: low-pass and band-pass ---------------------------------------------------------------

// The ladder's loop is late by one step, which tells more the fewer steps a cycle has. This is the
// amount of feedback, 1 at the lowest cutoffs, from which on it sings by itself; within 0.03 %.
template <class V>
ZARVINE_KERNEL V LadderSingsFrom(const V& pole) {
  const V low = 1.0 + pole * (-3.3051 + pole * (9.65245 + pole * (-10.86206 + pole * 12.34911)));
  const V high = 0.64756 + pole * (-0.37192 + pole * 1.85996);
  return pole < 0.35 ? low : high;
}

// How far beyond that it goes: it sings no louder than what a musician plays through it. Without
// this limit 4 kHz would reach 1.2, and +15 dB for as long as the filter runs.
constexpr double kMostSinging = 1.002;

template <class V>
ZARVINE_KERNEL void SetLadder(LadderCoefficients<V>& c, const V& cutoffHz, const V& resonance,
                              double sampleRate, int oversampling) {
  const V pole = Min(V{} + 0.8, cutoffHz * (1.776 / (oversampling * sampleRate)));
  const V normal = Min(V{} + 1.0, cutoffHz * (2.0 * FilterTurns(sampleRate) / sampleRate));
  const V amount = Min(V{} + 0.999, LadderResonanceCompensation(cutoffHz) * resonance);
  const V whole = 4.0 / (pole * (2.0 * pole + 0.5) + 1.0);
  c.promptFeedback = Min(V{} + 3.996, amount * whole);
  c.feedback = Min(c.promptFeedback, kMostSinging * LadderSingsFrom(pole) * whole);
  c.input = (1.8 - 0.8 * pole) * pole;
  c.output = 2.0 * c.input - 1.0;
  c.smoothing = Min(pole + 0.05, V{} + 0.4);
  c.gain = (2.0 * resonance * resonance * (1.0 - normal) + 1.0) / (0.5 * normal * normal + 1.0) *
           (3.9 * (0.5 * normal + 1.0));
}

// One of the oversampled steps; x is 0.4 times the sample. The way once round the loop decides how
// long this takes: what is known before the signal arrives is summed up first, and while the signal
// is quiet, each stage begins before the clipped output of the one before it is there.
// anyReaches (values, limit) tells whether one of them does.
template <class V, class State, class AnyReaches>
ZARVINE_KERNEL void StepLadder(State& s, const LadderCoefficients<V>& c, const V& x,
                               const AnyReaches& anyReaches) {
  constexpr double kCubic = 8.0 / (27.0 * 2.5 * 2.5);  // see ClipStage
  const V inputCubic = c.input * kCubic;
  const V before = c.smoothing * s.ladderFb;
  const V last = (1.0 - c.smoothing) * s.ladder[3];
  V memory[4];
#pragma GCC unroll 4
  for (int i = 0; i < 4; ++i) memory[i] = c.input * s.ladderIn[i] - c.output * s.ladder[i];
  const V into = x - c.feedback * before;
  V sum = (c.input * into + memory[0]) - (c.input * c.feedback * (1.0 - c.smoothing)) * s.ladder[3];
  s.ladderFb = before + last;
  s.ladderIn[0] = into - c.feedback * last;
#pragma GCC unroll 4
  for (int i = 0; i < 4; ++i) {
    const V square = sum * sum;
    V out = sum - kCubic * sum * square;
    V next{};
    if (i < 3) next = (c.input * sum + memory[i + 1]) - (inputCubic * sum) * square;
    if (anyReaches(square, 0.36)) {
      const auto loud = square >= 0.36;
      out = loud ? SoftClip(sum, 2.5) : out;
      if (i < 3) next = c.input * out + memory[i + 1];
    }
    s.ladder[i] = out;
    if (i < 3) s.ladderIn[i + 1] = out;
    sum = next;
  }
}
template <class V, class State>
ZARVINE_KERNEL void StepLadder(State& s, const LadderCoefficients<V>& c, const V& x) {
  StepLadder(
      s, c, x, [](const auto& values, double limit) __attribute__((always_inline)) {
        return Any(values >= limit);
      });
}

template <class V, class State>
ZARVINE_KERNEL V ReadLadder(State& s, const LadderCoefficients<V>& c, int type) {
  const auto broken = Exceeds(s.ladder[3], kLargestFinite);
  if (Any(broken)) {
    for (V& out : s.ladder) out = broken ? V{} : out;
    for (V& in : s.ladderIn) in = broken ? V{} : in;
    s.ladderFb = broken ? V{} : s.ladderFb;
  }
  return c.gain * (type == kFilterBandPass ? 4.0 * (s.ladder[2] - s.ladder[3]) : s.ladder[3]);
}

// -- LDDR: high-pass --------------------------------------------------------------------------

template <class V>
struct LadderHighPass {
  V feedback;
  V warped;  // tan (pi * cutoff / rate)
  V stage;   // each stage's gain
  V gain;
};

template <class V>
ZARVINE_KERNEL void SetLadderHighPass(LadderHighPass<V>& c, const LadderCoefficients<V>& ladder,
                                      const V& warped) {
  c.feedback = ladder.promptFeedback;
  c.warped = warped;
  c.stage = 1.0 / (1.0 + warped);
  c.gain = ladder.gain;
}

// Four high-pass stages inside a saturating feedback loop without delay: what the loop carries is
// found by Newton's method. x is 0.4 times the sample.
template <class V, class State>
ZARVINE_KERNEL V StepLadderHighPass(State& s, const LadderHighPass<V>& c, const V& x) {
  V memory{};  // what the stages give for silence
  for (int i = 0; i < 4; ++i) memory = (memory - s.hp[i]) * c.stage;
  const V all = c.stage * c.stage * c.stage * c.stage;
  V signal = ClipLadder(x);
  const V open = signal * all + memory;
  const V loop = c.feedback * all;
  V carried = open / (loop + 1.0);
  for (int i = 0; i < 6; ++i) {
    const V error = loop * ClipLadder(carried) + carried - open;
    const auto unsettled = Exceeds(error, 1e-12);
    if (!Any(unsettled)) break;
    const V square = carried * carried;
    const V root = (168.75 - 3.0 * square) / (9.0 * square + 168.75);
    const V slope = square < 56.25 ? 1.0 + loop * root * root : V{} + 1.0;
    carried = unsettled ? carried - error / slope : carried;
  }
  signal = signal - c.feedback * ClipLadder(carried);
  V worst = Exceeds(signal, kLargestFinite) ? signal : V{};
  for (int i = 0; i < 4; ++i) {
    signal = (signal - s.hp[i]) * c.stage;
    s.hp[i] = s.hp[i] + 2.0 * c.warped * signal;
    worst = Exceeds(s.hp[i], kBlownUp) ? s.hp[i] : worst;
  }
  const auto broken = Exceeds(worst, kBlownUp);
  if (Any(broken)) {
    for (V& state : s.hp) state = broken ? V{} : state;
    signal = broken ? V{} : signal;
  }
  return c.gain * (c.feedback + 1.0) * signal;
}

// -- Diode, StVar -----------------------------------------------------------------------------

// One two-pole section with three outputs.
template <class V>
struct SectionCoefficients {
  V warped;
  V damping;
  V scale;
};

template <class V>
ZARVINE_KERNEL void SetSection(SectionCoefficients<V>& c, const V& warped, const V& damping) {
  c.warped = warped;
  c.damping = damping;
  c.scale = 1.0 / (1.0 + damping * warped + warped * warped);
}

template <class V>
struct SectionOutputs {
  V low, band, high;
};

// As in the ladder, what depends on the states alone comes first: the way from x to the outputs
// decides how long a chain of sections takes.
template <class V>
ZARVINE_KERNEL void StepSection(V& s1, V& s2, const SectionCoefficients<V>& c, const V& x,
                                SectionOutputs<V>& out) {
  const V rest = c.scale * ((c.damping + c.warped) * s1 + s2);
  const V lowRest = s2 + c.warped * s1;
  out.high = c.scale * x - rest;
  out.band = s1 + c.warped * out.high;
  out.low = lowRest + c.warped * c.warped * out.high;
  s1 = out.band + c.warped * out.high;
  s2 = out.low + c.warped * out.band;
}

template <class V>
struct StateVariableCoefficients {
  SectionCoefficients<V> section;
  V gain;
};

// Filters bend what they hear by the rate that they run at: at a higher one they need less
// oversampling to sound as they do at 48 kHz.
constexpr int OversamplingAt(double sampleRate, int oversampling) {
  return std::max(1, std::min(oversampling, int(oversampling * kReferenceRate / sampleRate)));
}

// These styles need less oversampling than the ladder.
constexpr int StateVariableSteps(int oversampling) {
  return oversampling < 3 ? 1 : oversampling / 2;
}

template <class V>
ZARVINE_KERNEL void SetStateVariable(StateVariableCoefficients<V>& c, const V& cutoffHz,
                                     const V& resonance, const V& warped, double sampleRate) {
  const V damping = 2.0 * (1.0 - Min(resonance, V{} + 0.998));
  SetSection(c.section, warped, Max(V{} + 0.02, damping));
  c.gain = 1.5 * (0.5 * Min(V{} + 1.0, cutoffHz * (2.0 / sampleRate)) + 1.0);
}

template <class V>
ZARVINE_KERNEL V Pick(const SectionOutputs<V>& out, int type) {
  return type == kFilterLowPass ? out.low : type == kFilterBandPass ? out.band : out.high;
}

// One of the oversampled steps; x is the clipped half of the sample.
template <class V, class State>
ZARVINE_KERNEL V StepStateVariable(State& s, const StateVariableCoefficients<V>& c, const V& x,
                                   int type) {
  SectionOutputs<V> out;
  StepSection(s.svfA1, s.svfA2, c.section, x, out);
  StepSection(s.svfB1, s.svfB2, c.section, Pick(out, type), out);
  const V y = Pick(out, type);
  const auto broken = Exceeds(s.svfA1 + s.svfA2 + s.svfB1 + s.svfB2 + y, kLargestFinite);
  if (!Any(broken)) return c.gain * y;
  for (V* state : {&s.svfA1, &s.svfA2, &s.svfB1, &s.svfB2}) *state = broken ? V{} : *state;
  return c.gain * (broken ? V{} : y);
}

// -- 90DEG ------------------------------------------------------------------------------------

// Elliptic low-pass with its corner at 1, section by section; the high-pass is its mirror image.
struct EllipticSection {
  double frequency;
  double damping;
  double notch;  // share of the opposite output, which puts a zero into the stop band
};
constexpr EllipticSection kElliptic[5] = {
    {0.4186591210365889, 1.6601117992426955, 0.005712749404605177},
    {0.6678625646198662, 0.7516406793573192, 0.10783601816116252},
    {0.8629108469917623, 0.33019258686964686, 0.3619864675719521},
    {0.9679337140705541, 0.1378566341357951, 0.6106254179007483},
    {1.010833289327142, 0.037645005895416195, 0.7428886854132133},
};
constexpr double kEllipticCorner = 1.0158395502028825;  // puts -3 dB at the cutoff

template <class V>
struct EllipticCoefficients {
  SectionCoefficients<V> sections[5];
  SectionCoefficients<V> peak;
  V peakGain;  // 0: no peak
};

template <class V>
ZARVINE_KERNEL void SetElliptic(EllipticCoefficients<V>& c, const V& resonance, const V& warped,
                                int type) {
  const bool highPass = type == kFilterHighPass;
  for (int i = 0; i < 5; ++i) {
    const double factor = highPass ? kEllipticCorner / kElliptic[i].frequency
                                   : kElliptic[i].frequency / kEllipticCorner;
    SetSection(c.sections[i], warped * factor, V{} + kElliptic[i].damping);
  }
  SetSection(c.peak, warped, 1.0 / (18.0 * resonance + 2.0));
  c.peakGain = resonance > 0.001 ? 12.0 * resonance : V{};
}

// x is the clipped half of the sample.
template <class V, class State>
ZARVINE_KERNEL V StepElliptic(State& s, const EllipticCoefficients<V>& c, const V& x, int type) {
  SectionOutputs<V> out;
  V y = x;
  for (int i = 0; i < 5; ++i) {
    StepSection(s.ellip[i][0], s.ellip[i][1], c.sections[i], y, out);
    y = type == kFilterHighPass ? out.high + kElliptic[i].notch * out.low
                                : out.low + kElliptic[i].notch * out.high;
  }
  const auto broken = Exceeds(y, kBlownUp);
  if (Any(broken)) {
    for (auto& section : s.ellip)
      for (V& state : section) state = broken ? V{} : state;
    y = broken ? V{} : y;
  }
  const auto peaked = c.peakGain > 0.0;
  if (Any(peaked)) {
    V peak1 = s.peak1, peak2 = s.peak2;
    StepSection(peak1, peak2, c.peak, y, out);
    const auto lost = Exceeds(peak1 + peak2, kLargestFinite);
    s.peak1 = lost ? V{} : peaked ? peak1 : s.peak1;
    s.peak2 = lost ? V{} : peaked ? peak2 : s.peak2;
    y = y + c.peakGain * (lost ? V{} : out.band);
  }
  return 1.5 * y;
}

}  // namespace zarvine::filter
