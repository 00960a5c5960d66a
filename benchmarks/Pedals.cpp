// Time per frame of each pedal at 48 kHz, fully mixed in. A core has 20.8 us for a frame.
#include <benchmark/benchmark.h>

#include <string>
#include <vector>

#include "SteadyTime.h"
#include "dsp/Xorshift.h"
#include "engine/fx/FxNodePedals.h"
#include "engine/fx/PedalBreaks.h"
#include "engine/fx/PedalNames.h"

namespace zarvine {
namespace {

// An iteration is 64 * 500 = 32000 frames, two thirds of a second of sound.
constexpr int kFrames = 64, kBuffers = 500;

// The mix is set after the parameter and therefore wins where both are the same one, as for the
// plain pedals below.
void Play(benchmark::State& state, int type, int count, int param, double value) {
  std::vector<std::unique_ptr<FXBase>> pedals;
  for (int i = 0; i < count; ++i) {
    pedals.push_back(CreateFxPedal(type));
    pedals.back()->SetParam(param, value);
    pedals.back()->SetParam(kPedalMix[type], 100);
    pedals.back()->Init(48000);
    pedals.back()->Prepare();
  }
  // The right channel reads seven samples ahead: the last buffer starts at 31936 + 7 and ends
  // exactly at 32007, the size.
  std::vector<double> noise(kFrames * kBuffers + 7);
  // A fixed seed, so every run hears the same noise.
  uint32_t random = 1;
  for (double& x : noise) x = RandomUnit(random) - 0.5;

  SteadyTime time;
  for (auto _ : state) {
    state.SetIterationTime(time.Measure([&] {
      for (int buffer = 0; buffer < kBuffers; ++buffer) {
        for (auto& pedal : pedals) {
          // Copied for each pedal, as Process overwrites its input. The copying counts in the
          // measured time.
          double left[kFrames], right[kFrames];
          std::copy_n(&noise[size_t(buffer * kFrames)], kFrames, left);
          std::copy_n(&noise[size_t(buffer * kFrames + 7)], kFrames, right);
          pedal->Process(left, right, kFrames);
          benchmark::DoNotOptimize(left);
          benchmark::DoNotOptimize(right);
        }
      }
    }));
  }
  // Inverted, so it shows seconds per frame and not frames per second, for all pedals together.
  state.counters["frame"] =
      benchmark::Counter(double(state.iterations()) * kFrames * kBuffers,
                         benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

// Play reports its own times, which the library uses only with UseManualTime.
void Add(const std::string& name, int type, int count, int param, double value) {
  benchmark::RegisterBenchmark(name.c_str(), Play, type, count, param, value)->UseManualTime();
}

const bool registered = [] {
  for (int type = 0; type < kPedalTypes; ++type) {
    // The filter is left out here because each of its four styles gets a run below.
    if (type != kPedalFilter) Add(PedalName(type), type, 1, kPedalMix[type], 100);
  }
  const char* const kStyles[] = {"LDDR", "Diode", "SVar", "90DEG"};
  for (int style = 0; style < 4; ++style) {
    Add(std::string("Filter ") + kStyles[style], kPedalFilter, 1, 3, style);
  }
  Add("Eight reverbs of size 3", kPedalReverb, 8, 1, 3);
  return true;
}();

}  // namespace
}  // namespace zarvine
