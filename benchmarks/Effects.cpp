// How much of a core the effects edition takes, and how much faster than real time its blocks play.
#include <benchmark/benchmark.h>

#include "SteadyTime.h"
#include "fxedition/PlayedEffect.h"

namespace fxedition {
namespace {

constexpr int kSeconds = 1;

// Renders second after second.
void Play(benchmark::State& state, PlayedEffect& played) {
  played.host.Render(9600);
  SteadyTime time;
  for (auto _ : state) {
    state.SetIterationTime(time.Measure([&] { played.host.Render(kSeconds * 48000); }));
  }
  state.counters["times real time"] =
      benchmark::Counter(double(state.iterations()) * kSeconds, benchmark::Counter::kIsRate);
}

void TenPedals(benchmark::State& state) {
  PlayedEffect played;
  played.fx.ArrangePedals({{0}, {1}, {2}, {3}, {4}, {5}, {6}, {7}, {8}, {9}});
  for (int mix : {2224, 2229, 2234, 2238, 2242, 2247, 2252, 2256, 2261}) played.Set(mix, 50);
  played.host.Input(Tone(220, 600 * 48000));
  Play(state, played);
}
BENCHMARK(TenPedals)->UseManualTime();

void AtRest(benchmark::State& state) {
  PlayedEffect played;
  Play(state, played);
}
BENCHMARK(AtRest)->UseManualTime();

void EightBlocksOfEightVoices(benchmark::State& state) {
  PlayedEffect played;
  for (int b = 0; b < kBlocks; ++b) played.SetSlot(b, kSlotOscOn, 1);
  for (int voice = 0; voice < 8; ++voice) played.host.Note(48 + 3 * voice, 100);
  Play(state, played);
}
BENCHMARK(EightBlocksOfEightVoices)->UseManualTime();

}  // namespace
}  // namespace fxedition
