// Nanoseconds per voice and frame, both channels, for every filter style: one voice after another,
// and eight voices in step. Compare ratios: the clock of a shared machine wanders.
#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

#include "dsp/FilterGroup.h"

namespace zarvine {
namespace {

constexpr int kFrames = 256;
constexpr double kRate = 48000;

enum Cutoff { kSteady, kMoving };

struct Signals {
  std::vector<double> storage = std::vector<double>(5 * kFrames * kFilterGroupVoices);
  FilterGroupFrame* source = Part(0);
  FilterGroupFrame* left = Part(1);
  FilterGroupFrame* right = Part(2);
  FilterGroupFrame* cutoff = Part(3);
  FilterGroupFrame* resonance = Part(4);

  explicit Signals(Cutoff kind) {
    for (int i = 0; i < kFrames; ++i)
      for (int v = 0; v < kFilterGroupVoices; ++v) {
        source[i][v] = 0.5 * (2 * std::fmod(0.003 * (v + 2) * i, 1.0) - 1);
        cutoff[i][v] = 1000 + 100 * v + (kind == kMoving ? i : 0);
        resonance[i][v] = 0.3;
      }
  }

  FilterGroupFrame* Part(int i) {
    return reinterpret_cast<FilterGroupFrame*>(storage.data()) + i * kFrames;
  }

  void Refill() {
    for (int i = 0; i < kFrames; ++i)
      for (int v = 0; v < kFilterGroupVoices; ++v) {
        left[i][v] = source[i][v];
        right[i][v] = -source[i][v];
      }
  }
};

void Report(benchmark::State& state) {
  state.counters["per_voice_frame"] =
      benchmark::Counter(double(state.iterations()) * kFrames * kFilterGroupVoices,
                         benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

void OneByOne(benchmark::State& state, int style, int type, int oversampling, Cutoff kind) {
  Signals s(kind);
  MultiModeFilter filters[kFilterGroupVoices][2];
  for (auto _ : state) {
    s.Refill();
    for (int v = 0; v < kFilterGroupVoices; ++v)
      for (int i = 0; i < kFrames; ++i)
        MultiModeFilter::ProcessStereo(filters[v][0], filters[v][1], s.left[i][v], s.right[i][v],
                                       s.left[i][v], s.right[i][v], type, style, s.cutoff[i][v],
                                       s.resonance[i][v], kRate, nullptr, oversampling);
    benchmark::ClobberMemory();
  }
  Report(state);
}

void InStep(benchmark::State& state, int style, int type, int oversampling, Cutoff kind) {
  Signals s(kind);
  MultiModeFilter filters[kFilterGroupVoices][2];
  FilterGroup group{.voices = kFilterGroupVoices,
                    .type = type,
                    .style = style,
                    .oversampling = oversampling,
                    .sampleRate = kRate};
  for (int v = 0; v < kFilterGroupVoices; ++v) {
    group.left[v] = &filters[v][0];
    group.right[v] = &filters[v][1];
  }
  for (auto _ : state) {
    s.Refill();
    group.Process(s.left, s.right, s.cutoff, s.resonance, kFrames);
    benchmark::ClobberMemory();
  }
  Report(state);
}

#define BENCHMARK_STYLE(name, ...)                                  \
  BENCHMARK_CAPTURE(OneByOne, name, __VA_ARGS__, kSteady);          \
  BENCHMARK_CAPTURE(InStep, name, __VA_ARGS__, kSteady);            \
  BENCHMARK_CAPTURE(OneByOne, name##_moving, __VA_ARGS__, kMoving); \
  BENCHMARK_CAPTURE(InStep, name##_moving, __VA_ARGS__, kMoving)

BENCHMARK_STYLE(Ladder, kFilterLadder, kFilterLowPass, 1);
BENCHMARK_STYLE(Ladder2x, kFilterLadder, kFilterLowPass, 2);
BENCHMARK_STYLE(LadderHighPass, kFilterLadder, kFilterHighPass, 1);
BENCHMARK_STYLE(Diode, kFilterDiode, kFilterLowPass, 1);
BENCHMARK_STYLE(NinetyDegrees, kFilterNinetyDegrees, kFilterLowPass, 1);

}  // namespace
}  // namespace zarvine
