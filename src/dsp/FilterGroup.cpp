#include "dsp/FilterGroup.h"

#include <algorithm>
#include <cstring>
#include <type_traits>

#include "dsp/FourByFour.h"

#include "dsp/FilterKernels.h"

namespace zarvine {

using namespace filter;

namespace {

// A block of voices has one lane each in V: FilterLanes or WideLanes.
template <class V>
constexpr int kWidth = sizeof(V) / sizeof(double);
template <class V>
constexpr int kBlocks = kFilterGroupVoices / kWidth<V>;
template <class V>
using MaskOf = std::conditional_t<kWidth<V> == kLanes, LaneMask, WideMask>;

// MultiModeFilter's states for one channel of a block.
template <class V>
struct BlockState {
  V svfA1, svfA2, svfB1, svfB2;
  V ellip[5][2];
  V peak1, peak2;
  V ladder[4];
  V ladderIn[4];
  V ladderFb;
  V hp[4];
};

// Calls move (lanes, state) for every state that the response uses.
template <class V, class Move>
void ForStates(BlockState<V>& block, MultiModeFilter& f, int type, int style, const Move& move) {
  const auto all = [&](auto& lanes, auto& states) {
    for (size_t i = 0; i < std::size(states); ++i) move(lanes[i], states[i]);
  };
  if (style == kFilterNinetyDegrees) {
    for (int i = 0; i < 5; ++i) all(block.ellip[i], f.ellip[i]);
    move(block.peak1, f.peak1);
    move(block.peak2, f.peak2);
  } else if (style != kFilterLadder) {
    move(block.svfA1, f.svfA1);
    move(block.svfA2, f.svfA2);
    move(block.svfB1, f.svfB1);
    move(block.svfB2, f.svfB2);
  } else if (type == kFilterHighPass) {
    all(block.hp, f.hp);
  } else {
    all(block.ladder, f.ladder);
    all(block.ladderIn, f.ladderIn);
    move(block.ladderFb, f.ladderFb);
  }
}

// Whatever lies in the columns without a voice counts as 0: it could cost time.
template <class V>
ZARVINE_KERNEL V Load(const double* values, const MaskOf<V>& used) {
  MaskOf<V> lanes;
  std::memcpy(&lanes, values, sizeof lanes);
  return V(lanes & used);
}

// One span: left and right channel of all blocks.
template <class V>
struct Span {
  BlockState<V> states[2][kBlocks<V>];
  MaskOf<V> used[kBlocks<V>];
  FilterGroupFrame* samples[2];
  const FilterGroupFrame* cutoffHz;
  const FilterGroupFrame* resonance;
  int channels;
  int blocks;
  int frames;
  int type;
  int oversampling;
  double sampleRate;
  bool steady;
};

// The styles: Set computes a block's coefficients, Filter runs one frame of all blocks.

template <class V>
struct LadderHighPassStyle {
  LadderHighPass<V> c[kBlocks<V>];

  ZARVINE_KERNEL void Set(const Span<V>& span, int block, const V& cutoffHz, const V& resonance) {
    LadderCoefficients<V> ladder;
    SetLadder(ladder, cutoffHz, resonance, span.sampleRate, span.oversampling);
    SetLadderHighPass(c[block], ladder, Prewarp(cutoffHz / span.sampleRate));
  }
  ZARVINE_KERNEL void Filter(Span<V>& span, V (&x)[2][kBlocks<V>]) {
    for (int channel = 0; channel < span.channels; ++channel)
      for (int block = 0; block < span.blocks; ++block)
        x[channel][block] =
            StepLadderHighPass(span.states[channel][block], c[block], 0.4 * x[channel][block]);
  }
};

template <class V>
struct StateVariableStyle {
  StateVariableCoefficients<V> c[kBlocks<V>];

  ZARVINE_KERNEL void Set(const Span<V>& span, int block, const V& cutoffHz, const V& resonance) {
    const double rate = span.sampleRate * StateVariableSteps(span.oversampling);
    SetStateVariable(c[block], cutoffHz, resonance, Prewarp(cutoffHz / rate), span.sampleRate);
  }
  ZARVINE_KERNEL void Filter(Span<V>& span, V (&x)[2][kBlocks<V>]) {
    const int steps = StateVariableSteps(span.oversampling);
    for (int channel = 0; channel < span.channels; ++channel)
      for (int block = 0; block < span.blocks; ++block) {
        const V clipped = ClipInput(0.5 * x[channel][block]);
        for (int step = 0; step < steps; ++step)
          x[channel][block] =
              StepStateVariable(span.states[channel][block], c[block], clipped, span.type);
      }
  }
};

template <class V>
struct EllipticStyle {
  EllipticCoefficients<V> c[kBlocks<V>];

  ZARVINE_KERNEL void Set(const Span<V>& span, int block, const V& cutoffHz, const V& resonance) {
    const V limited = Max(Min(cutoffHz, V{} + 0.49 * span.sampleRate), V{} + 1.0);
    SetElliptic(c[block], resonance, Prewarp(limited / span.sampleRate), span.type);
  }
  ZARVINE_KERNEL void Filter(Span<V>& span, V (&x)[2][kBlocks<V>]) {
    for (int channel = 0; channel < span.channels; ++channel)
      for (int block = 0; block < span.blocks; ++block)
        x[channel][block] = StepElliptic(span.states[channel][block], c[block],
                                         ClipInput(0.5 * x[channel][block]), span.type);
  }
};

template <template <class> class Style, class V>
ZARVINE_KERNEL void Run(Span<V>& span) {
  Style<V> style;
  V cutoffs[kBlocks<V>] = {}, resonances[kBlocks<V>] = {};
  for (int frame = 0; frame < span.frames; ++frame) {
    for (int block = 0; block < (frame > 0 && span.steady ? 0 : span.blocks); ++block) {
      const V cutoffHz = Load<V>(span.cutoffHz[frame] + block * kWidth<V>, span.used[block]);
      const V resonance = Load<V>(span.resonance[frame] + block * kWidth<V>, span.used[block]);
      if (frame == 0 || Any(cutoffHz != cutoffs[block]) || Any(resonance != resonances[block])) {
        cutoffs[block] = cutoffHz;
        resonances[block] = resonance;
        style.Set(span, block, cutoffHz, resonance);
      }
    }
    V x[2][kBlocks<V>];
    for (int channel = 0; channel < span.channels; ++channel)
      for (int block = 0; block < span.blocks; ++block)
        x[channel][block] =
            Load<V>(span.samples[channel][frame] + block * kWidth<V>, span.used[block]);
    style.Filter(span, x);
    for (int channel = 0; channel < span.channels; ++channel)
      for (int block = 0; block < span.blocks; ++block)
        std::memcpy(span.samples[channel][frame] + block * kWidth<V>, &x[channel][block],
                    sizeof(V));
  }
}

// The ladder, which most patches use, for a fixed number of chains: all stay in registers, and
// their dependent operations overlap.
template <int channels, int blocks, class V, class AnyReaches>
ZARVINE_KERNEL void RunLadder(Span<V>& span, const AnyReaches& anyReaches) {
  struct State {
    V ladder[4], ladderIn[4], ladderFb;
  };
  State states[channels][blocks];
  LadderCoefficients<V> c[blocks] = {};
  V cutoffs[blocks] = {}, resonances[blocks] = {};
#pragma GCC unroll 2
  for (int channel = 0; channel < channels; ++channel)
#pragma GCC unroll 2
    for (int block = 0; block < blocks; ++block) {
      const BlockState<V>& from = span.states[channel][block];
      State& to = states[channel][block];
      for (int i = 0; i < 4; ++i) {
        to.ladder[i] = from.ladder[i];
        to.ladderIn[i] = from.ladderIn[i];
      }
      to.ladderFb = from.ladderFb;
    }
  for (int frame = 0; frame < span.frames; ++frame) {
#pragma GCC unroll 2
    for (int block = 0; block < blocks; ++block) {
      if (frame > 0 && span.steady) break;
      const V cutoffHz = Load<V>(span.cutoffHz[frame] + block * kWidth<V>, span.used[block]);
      const V resonance = Load<V>(span.resonance[frame] + block * kWidth<V>, span.used[block]);
      if (frame == 0 || Any(cutoffHz != cutoffs[block]) || Any(resonance != resonances[block])) {
        cutoffs[block] = cutoffHz;
        resonances[block] = resonance;
        SetLadder(c[block], cutoffHz, resonance, span.sampleRate, span.oversampling);
      }
    }
    V x[channels][blocks];
#pragma GCC unroll 2
    for (int channel = 0; channel < channels; ++channel)
#pragma GCC unroll 2
      for (int block = 0; block < blocks; ++block)
        x[channel][block] =
            0.4 * Load<V>(span.samples[channel][frame] + block * kWidth<V>, span.used[block]);
    for (int step = 0; step < span.oversampling; ++step)
#pragma GCC unroll 2
      for (int channel = 0; channel < channels; ++channel)
#pragma GCC unroll 2
        for (int block = 0; block < blocks; ++block)
          StepLadder(states[channel][block], c[block], x[channel][block], anyReaches);
#pragma GCC unroll 2
    for (int channel = 0; channel < channels; ++channel)
#pragma GCC unroll 2
      for (int block = 0; block < blocks; ++block) {
        const V y = ReadLadder(states[channel][block], c[block], span.type);
        std::memcpy(span.samples[channel][frame] + block * kWidth<V>, &y, sizeof(y));
      }
  }
#pragma GCC unroll 2
  for (int channel = 0; channel < channels; ++channel)
#pragma GCC unroll 2
    for (int block = 0; block < blocks; ++block) {
      const State& from = states[channel][block];
      BlockState<V>& to = span.states[channel][block];
      for (int i = 0; i < 4; ++i) {
        to.ladder[i] = from.ladder[i];
        to.ladderIn[i] = from.ladderIn[i];
      }
      to.ladderFb = from.ladderFb;
    }
}

template <class V, class AnyReaches>
ZARVINE_KERNEL void RunStyle(Span<V>& span, int style, const AnyReaches& anyReaches) {
  if (style == kFilterNinetyDegrees) return Run<EllipticStyle>(span);
  if (style != kFilterLadder) return Run<StateVariableStyle>(span);
  if (span.type == kFilterHighPass) return Run<LadderHighPassStyle>(span);
  if constexpr (kBlocks<V> == 2) {
    if (span.blocks == 2)
      return span.channels == 1 ? RunLadder<1, 2>(span, anyReaches)
                                : RunLadder<2, 2>(span, anyReaches);
  }
  return span.channels == 1 ? RunLadder<1, 1>(span, anyReaches) : RunLadder<2, 1>(span, anyReaches);
}

void RunAnywhere(Span<FilterLanes>& span, int style) {
  RunStyle(
      span, style, [](const FilterLanes& values, double limit) __attribute__((always_inline)) {
        return Any(values >= limit);
      });
}

#ifdef __x86_64__
__attribute__((target("avx2,fma"))) void RunAvx2(Span<FilterLanes>& span, int style) {
  RunStyle(
      span, style, [](const FilterLanes& values, double limit) __attribute__((always_inline)) {
        return __builtin_ia32_movmskpd256(FilterLanes(values >= limit)) != 0;
      });
}
// More than four voices in one register: eight mono ladders take 0.83 of the time, eight stereo
// ones 0.62.
__attribute__((target("avx2,fma,avx512f,avx512vl,avx512dq"))) void RunAvx512(Span<WideLanes>& span,
                                                                             int style) {
  RunStyle(
      span, style, [](const WideLanes& values, double limit) __attribute__((always_inline)) {
        constexpr int kGreaterOrEqual = 0x1d, kRound = 4;
        return __builtin_ia32_cmppd512_mask(values, WideLanes{} + limit, kGreaterOrEqual, -1,
                                            kRound) != 0;
      });
}
const bool hasAvx2 = __builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma");
const bool hasAvx512 =
    hasAvx2 && __builtin_cpu_supports("avx512vl") && __builtin_cpu_supports("avx512dq");
const auto runSpan = hasAvx2 ? RunAvx2 : RunAnywhere;
#else
const auto runSpan = RunAnywhere;
#endif

}  // namespace

ZARVINE_HOT void SideBySide(const double* const* rows, int voices, int frames,
                            FilterGroupFrame* out) {
  for (int v = 0; v < voices; v += kLanes) {
    const double* from[kLanes];
    for (int k = 0; k < kLanes; ++k) from[k] = rows[std::min(v + k, voices - 1)];
    int i = 0;
    for (; i + 4 <= frames; i += 4) {
      FilterLanes four[4];
#pragma GCC unroll 4
      for (int k = 0; k < 4; ++k) std::memcpy(&four[k], from[k] + i, sizeof(FilterLanes));
      Transpose(four);
#pragma GCC unroll 4
      for (int k = 0; k < 4; ++k) std::memcpy(&out[i + k][v], &four[k], sizeof(FilterLanes));
    }
    for (; i < frames; ++i)
      for (int k = 0; k < kLanes; ++k) out[i][v + k] = from[k][i];
  }
}

ZARVINE_HOT void Apart(const FilterGroupFrame* in, int voices, int frames, double* const* rows) {
  for (int v = 0; v < voices; v += kLanes) {
    const int count = std::min(kLanes, voices - v);
    int i = 0;
    for (; i + 4 <= frames; i += 4) {
      FilterLanes four[4];
#pragma GCC unroll 4
      for (int k = 0; k < 4; ++k) std::memcpy(&four[k], &in[i + k][v], sizeof(FilterLanes));
      Transpose(four);
#pragma GCC unroll 4
      for (int k = 0; k < 4; ++k)
        if (k < count && rows[v + k]) std::memcpy(rows[v + k] + i, &four[k], sizeof(FilterLanes));
    }
    for (; i < frames; ++i)
      for (int k = 0; k < count; ++k)
        if (rows[v + k]) rows[v + k][i] = in[i][v + k];
  }
}

void FilterGroup::Process(FilterGroupFrame* leftSamples, FilterGroupFrame* rightSamples,
                          const FilterGroupFrame* cutoffHz, const FilterGroupFrame* resonance,
                          int frames) {
  for (int voice = 0; voice < voices; ++voice) {
    left[voice]->StartResponse(type, style);
    right[voice]->StartResponse(type, style);
  }
  if (type == kFilterOff || frames <= 0) return;
  if (TakesTurns(type, style) && FilterTurns(sampleRate) > 1)
    ProcessInTurns(leftSamples, rightSamples, cutoffHz, resonance, frames);
  else
    Run(leftSamples, rightSamples, cutoffHz, resonance, frames, sampleRate);
}

void FilterGroup::ProcessInTurns(FilterGroupFrame* leftSamples, FilterGroupFrame* rightSamples,
                                 const FilterGroupFrame* cutoffHz,
                                 const FilterGroupFrame* resonance, int frames) {
  constexpr int kPiece = 64, kHalf = kPiece / 2;
  const auto takeTurns = [this] {
    for (int voice = 0; voice < voices; ++voice) {
      left[voice]->TakeTurns();
      if (right[voice] != left[voice]) right[voice]->TakeTurns();
    }
  };
  for (int start = 0; start < frames; start += kPiece) {
    const int end = std::min(start + kPiece, frames);
    for (int first = start; first < start + 2; ++first) {
      FilterGroupFrame ownLeft[kHalf], ownRight[kHalf], ownCutoff[kHalf], ownResonance[kHalf];
      int count = 0;
      for (int i = first; i < end; i += 2, ++count) {
        std::copy_n(leftSamples[i], kFilterGroupVoices, ownLeft[count]);
        if (rightSamples) std::copy_n(rightSamples[i], kFilterGroupVoices, ownRight[count]);
        if (steady) continue;
        std::copy_n(cutoffHz[i], kFilterGroupVoices, ownCutoff[count]);
        std::copy_n(resonance[i], kFilterGroupVoices, ownResonance[count]);
      }
      if (count > 0)
        Run(ownLeft, rightSamples ? ownRight : nullptr, steady ? cutoffHz : ownCutoff,
            steady ? resonance : ownResonance, count, sampleRate / 2);
      for (int i = first, k = 0; k < count; i += 2, ++k) {
        std::copy_n(ownLeft[k], kFilterGroupVoices, leftSamples[i]);
        if (rightSamples) std::copy_n(ownRight[k], kFilterGroupVoices, rightSamples[i]);
      }
      takeTurns();
    }
  }
  if (frames % 2 == 1) takeTurns();
}

void FilterGroup::Run(FilterGroupFrame* leftSamples, FilterGroupFrame* rightSamples,
                      const FilterGroupFrame* cutoffHz, const FilterGroupFrame* resonance,
                      int frames, double rate) {
  const auto process = [&]<class V>(void (*run)(Span<V>&, int)) {
    const int channels = rightSamples ? 2 : 1;
    Span<V> span{.states = {},
                 .used = {},
                 .samples = {leftSamples, rightSamples},
                 .cutoffHz = cutoffHz,
                 .resonance = resonance,
                 .channels = channels,
                 .blocks = (voices + kWidth<V> - 1) / kWidth<V>,
                 .frames = frames,
                 .type = type,
                 .oversampling = OversamplingAt(rate, oversampling),
                 .sampleRate = rate,
                 .steady = steady};
    for (int voice = 0; voice < voices; ++voice) {
      const int block = voice / kWidth<V>, lane = voice % kWidth<V>;
      const auto load = [lane](V& lanes, double& state) { lanes[lane] = state; };
      span.used[block][lane] = -1;
      ForStates(span.states[0][block], *left[voice], type, style, load);
      ForStates(span.states[1][block], *right[voice], type, style, load);
    }
    run(span, style);
    for (int voice = 0; voice < voices; ++voice) {
      const int block = voice / kWidth<V>, lane = voice % kWidth<V>;
      const auto store = [lane](V& lanes, double& state) { state = lanes[lane]; };
      ForStates(span.states[0][block], *left[voice], type, style, store);
      ForStates(span.states[channels - 1][block], *right[voice], type, style, store);
    }
  };
#ifdef __x86_64__
  if (hasAvx512 && voices > kLanes) return process(RunAvx512);
#endif
  process(runSpan);
}

}  // namespace zarvine
