#include "dsp/FilterGroup.h"

#include <algorithm>
#include <cstring>

#include "dsp/FilterKernels.h"

namespace zarvine {

using namespace filter;

namespace {

constexpr int kBlocks = kFilterGroupVoices / kLanes;

// MultiModeFilter's states for one channel of four voices.
struct BlockState {
  FilterLanes svfA1, svfA2, svfB1, svfB2;
  FilterLanes ellip[5][2];
  FilterLanes peak1, peak2;
  FilterLanes ladder[4];
  FilterLanes ladderIn[4];
  FilterLanes ladderFb;
  FilterLanes hp[4];
};

// Calls move (lanes, state) for every state that the response uses.
template <class Move>
void ForStates(BlockState& block, MultiModeFilter& f, int type, int style, const Move& move) {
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
ZARVINE_KERNEL FilterLanes Load(const double* values, const LaneMask& used) {
  LaneMask lanes;
  std::memcpy(&lanes, values, sizeof lanes);
  return FilterLanes(lanes & used);
}

// One span: left and right channel of up to two blocks of voices.
struct Span {
  BlockState states[2][kBlocks];
  LaneMask used[kBlocks];
  FilterGroupFrame* samples[2];
  const FilterGroupFrame* cutoffHz;
  const FilterGroupFrame* resonance;
  int channels;
  int blocks;
  int frames;
  int type;
  int oversampling;
  double sampleRate;
};

// The styles: Set computes a block's coefficients, Filter runs one frame of all blocks.

struct LadderStyle {
  LadderCoefficients<FilterLanes> c[kBlocks];

  ZARVINE_KERNEL void Set(const Span& span, int block, const FilterLanes& cutoffHz,
                          const FilterLanes& resonance) {
    SetLadder(c[block], cutoffHz, resonance, span.sampleRate, span.oversampling);
  }
  ZARVINE_KERNEL void Filter(Span& span, FilterLanes (&x)[2][kBlocks]) {
    // Each step takes all blocks in turn: their chains of dependent operations overlap.
    for (int step = 0; step < span.oversampling; ++step)
      for (int channel = 0; channel < span.channels; ++channel)
        for (int block = 0; block < span.blocks; ++block)
          StepLadder(span.states[channel][block], c[block], 0.4 * x[channel][block]);
    for (int channel = 0; channel < span.channels; ++channel)
      for (int block = 0; block < span.blocks; ++block)
        x[channel][block] = ReadLadder(span.states[channel][block], c[block], span.type);
  }
};

struct LadderHighPassStyle {
  LadderHighPass<FilterLanes> c[kBlocks];

  ZARVINE_KERNEL void Set(const Span& span, int block, const FilterLanes& cutoffHz,
                          const FilterLanes& resonance) {
    LadderCoefficients<FilterLanes> ladder;
    SetLadder(ladder, cutoffHz, resonance, span.sampleRate, span.oversampling);
    SetLadderHighPass(c[block], ladder, Prewarp(cutoffHz / span.sampleRate));
  }
  ZARVINE_KERNEL void Filter(Span& span, FilterLanes (&x)[2][kBlocks]) {
    for (int channel = 0; channel < span.channels; ++channel)
      for (int block = 0; block < span.blocks; ++block)
        x[channel][block] =
            StepLadderHighPass(span.states[channel][block], c[block], 0.4 * x[channel][block]);
  }
};

struct StateVariableStyle {
  StateVariableCoefficients<FilterLanes> c[kBlocks];

  ZARVINE_KERNEL void Set(const Span& span, int block, const FilterLanes& cutoffHz,
                          const FilterLanes& resonance) {
    const double rate = span.sampleRate * StateVariableSteps(span.oversampling);
    SetStateVariable(c[block], cutoffHz, resonance, Prewarp(cutoffHz / rate), span.sampleRate);
  }
  ZARVINE_KERNEL void Filter(Span& span, FilterLanes (&x)[2][kBlocks]) {
    const int steps = StateVariableSteps(span.oversampling);
    for (int channel = 0; channel < span.channels; ++channel)
      for (int block = 0; block < span.blocks; ++block) {
        const FilterLanes clipped = ClipInput(0.5 * x[channel][block]);
        for (int step = 0; step < steps; ++step)
          x[channel][block] =
              StepStateVariable(span.states[channel][block], c[block], clipped, span.type);
      }
  }
};

struct EllipticStyle {
  EllipticCoefficients<FilterLanes> c[kBlocks];

  ZARVINE_KERNEL void Set(const Span& span, int block, const FilterLanes& cutoffHz,
                          const FilterLanes& resonance) {
    const FilterLanes limited =
        Max(Min(cutoffHz, FilterLanes{} + 0.49 * span.sampleRate), FilterLanes{} + 1.0);
    SetElliptic(c[block], resonance, Prewarp(limited / span.sampleRate), span.type);
  }
  ZARVINE_KERNEL void Filter(Span& span, FilterLanes (&x)[2][kBlocks]) {
    for (int channel = 0; channel < span.channels; ++channel)
      for (int block = 0; block < span.blocks; ++block)
        x[channel][block] = StepElliptic(span.states[channel][block], c[block],
                                         ClipInput(0.5 * x[channel][block]), span.type);
  }
};

template <class Style>
ZARVINE_KERNEL void Run(Span& span) {
  Style style;
  FilterLanes cutoffs[kBlocks], resonances[kBlocks];
  for (int frame = 0; frame < span.frames; ++frame) {
    for (int block = 0; block < span.blocks; ++block) {
      const FilterLanes cutoffHz = Load(span.cutoffHz[frame] + block * kLanes, span.used[block]);
      const FilterLanes resonance = Load(span.resonance[frame] + block * kLanes, span.used[block]);
      if (frame == 0 || Any((cutoffHz != cutoffs[block]) | (resonance != resonances[block]))) {
        cutoffs[block] = cutoffHz;
        resonances[block] = resonance;
        style.Set(span, block, cutoffHz, resonance);
      }
    }
    FilterLanes x[2][kBlocks];
    for (int channel = 0; channel < span.channels; ++channel)
      for (int block = 0; block < span.blocks; ++block)
        x[channel][block] = Load(span.samples[channel][frame] + block * kLanes, span.used[block]);
    style.Filter(span, x);
    for (int channel = 0; channel < span.channels; ++channel)
      for (int block = 0; block < span.blocks; ++block)
        std::memcpy(span.samples[channel][frame] + block * kLanes, &x[channel][block],
                    sizeof(FilterLanes));
  }
}

ZARVINE_KERNEL void RunStyle(Span& span, int style) {
  if (style == kFilterNinetyDegrees) return Run<EllipticStyle>(span);
  if (style != kFilterLadder) return Run<StateVariableStyle>(span);
  if (span.type == kFilterHighPass) return Run<LadderHighPassStyle>(span);
  Run<LadderStyle>(span);
}

void RunAnywhere(Span& span, int style) { RunStyle(span, style); }

#ifdef __x86_64__
__attribute__((target("avx2,fma"))) void RunAvx2(Span& span, int style) { RunStyle(span, style); }
const auto runSpan =
    __builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma") ? RunAvx2 : RunAnywhere;
#else
const auto runSpan = RunAnywhere;
#endif

}  // namespace

void FilterGroup::Process(FilterGroupFrame* leftSamples, FilterGroupFrame* rightSamples,
                          const FilterGroupFrame* cutoffHz, const FilterGroupFrame* resonance,
                          int frames) {
  for (int voice = 0; voice < voices; ++voice) {
    left[voice]->StartResponse(type, style);
    right[voice]->StartResponse(type, style);
  }
  if (type == kFilterOff || frames <= 0) return;
  const int channels = rightSamples ? 2 : 1;
  Span span{.states = {},
            .used = {},
            .samples = {leftSamples, rightSamples},
            .cutoffHz = cutoffHz,
            .resonance = resonance,
            .channels = channels,
            .blocks = (voices + kLanes - 1) / kLanes,
            .frames = frames,
            .type = type,
            .oversampling = std::max(oversampling, 1),
            .sampleRate = sampleRate};
  for (int voice = 0; voice < voices; ++voice) {
    const int block = voice / kLanes, lane = voice % kLanes;
    const auto load = [lane](FilterLanes& lanes, double& state) { lanes[lane] = state; };
    span.used[block][lane] = -1;
    ForStates(span.states[0][block], *left[voice], type, style, load);
    ForStates(span.states[1][block], *right[voice], type, style, load);
  }
  runSpan(span, style);
  for (int voice = 0; voice < voices; ++voice) {
    const int block = voice / kLanes, lane = voice % kLanes;
    const auto store = [lane](FilterLanes& lanes, double& state) { state = lanes[lane]; };
    ForStates(span.states[0][block], *left[voice], type, style, store);
    ForStates(span.states[channels - 1][block], *right[voice], type, style, store);
  }
}

}  // namespace zarvine
