// Nanoseconds per frame of each pedal at 48 kHz, playing at full mix. A core has 20833 of them.

#include <benchmark/benchmark.h>

#include <vector>

#include "engine/ParamIndex.h"
#include "engine/fx/FxNodePedals.h"
#include "framework/os/Random.h"

using namespace zarvine;

namespace {

constexpr int kFrames = 64;

// Indexed by pedal type, as is the table below, so both must keep the order of the numbers that
// CreateFxPedal takes.
const char* const kNames[kPedalTypes] = {"Eq",     "Distortion", "Bitcrusher", "Compressor",
                                         "Phaser", "Flanger",    "Chorus",     "Filter",
                                         "Delay",  "Reverb"};
// Every pedal's mix in its own numbering.
constexpr int kMixParam[kPedalTypes] = {4, 5, 4, 4, 3, 3, 4, 4, 3, 2};

// Each of the pedals gets its own fresh copy of the noise; they are not chained. A negative
// setting leaves everything but the mix as it was created.
void Play(benchmark::State& state, int type, int count, int setting, double value) {
  std::vector<std::unique_ptr<FXBase>> pedals;
  for (int i = 0; i < count; ++i) {
    pedals.push_back(CreateFxPedal(type));
    pedals.back()->Init(48000);
    if (setting >= 0) pedals.back()->SetParam(setting, value);
    pedals.back()->SetParam(kMixParam[type], 100);
    pedals.back()->Init(48000);
    pedals.back()->Prepare();
  }
  std::vector<double> noise(48000);
  for (double& x : noise) x = double(iplug::Rand15()) / iplug::kRand15Max - 0.5;

  size_t at = 0;
  double left[kFrames], right[kFrames];
  for (auto _ : state) {
    for (auto& pedal : pedals) {
      std::copy_n(&noise[at], kFrames, left);
      // Seven samples ahead of the left, so that the channels differ.
      std::copy_n(&noise[at + 7], kFrames, right);
      pedal->Process(left, right, kFrames);
      benchmark::DoNotOptimize(left);
      benchmark::DoNotOptimize(right);
    }
    // Wraps at 48000 - 128 = 47872, which is 748 blocks. The last starts at 47808, and its right
    // channel ends before 47879, well inside the noise.
    at = (at + kFrames) % (noise.size() - 2 * kFrames);
  }
  // An inverted rate is time divided by the count, here frames in billions. An iteration of 1 us
  // gives 1000 / 64 = 15.6 ns, for all pedals of the run together.
  state.counters["ns/frame"] =
      benchmark::Counter(double(state.iterations()) * kFrames * 1e-9,
                         benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

// Registers while globals are initialised, so before main runs the benchmarks. The value itself
// means nothing.
const int registered = [] {
  for (int type = 0; type < kPedalTypes; ++type) {
    benchmark::RegisterBenchmark(kNames[type], Play, type, 1, -1, 0.0);
  }
  for (int style = 0; style < 4; ++style) {
    benchmark::RegisterBenchmark(("Filter, style " + std::to_string(style)).c_str(), Play,
                                 kPedalFilter, 1, 3, double(style));
  }
  benchmark::RegisterBenchmark("Eight reverbs", Play, kPedalReverb, 8, 1, 3.0);
  return 0;
}();

}  // namespace
