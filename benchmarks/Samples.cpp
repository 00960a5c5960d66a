// What samples cost: eight notes of 16 unison voices each, by the block of 256 frames. Those that
// move are bent by an LFO and must be followed frame by frame.
#include <benchmark/benchmark.h>
#include <time.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <vector>

#include "support/TestEngine.h"

using namespace zarvine;

namespace {

constexpr int kFrames = 256, kBlocks = 375, kRuns = 9;

double Now() {  // of this thread alone
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) + 1e-9 * double(time.tv_nsec);
}

std::shared_ptr<const SampleBuffer> Chord(int frames) {
  std::vector<float> sound(static_cast<size_t>(frames));
  for (size_t i = 0; i < sound.size(); ++i)
    for (double step : {0.031, 0.0391, 0.0465})
      sound[i] +=
          float(0.2 * std::sin(step * double(i)) * (1 + 0.3 * std::sin(3 * step * double(i))));
  return std::make_shared<const SampleBuffer>(std::move(sound), 44100);
}

// Time and memory differ from run to run, the work in each block doesn't: its shortest time counts.
void Samples(benchmark::State& state, bool stretched, bool loops, bool moves) {
  const auto chord = Chord(loops ? 30000 : 200000);
  for (auto _ : state) {
    std::vector<double> blocks(kBlocks, std::numeric_limits<double>::max());
    for (int run = 0; run < kRuns; ++run) {
      TestEngine synth(48000, kFrames);
      synth.engine.resampleSample = !stretched;
      synth.engine.sample.Set(chord);
      synth.Set(kSlotWaveform, kWaveSample);
      synth.Set(kSlotUnison, 16);
      synth.Set(kSlotDetune, 30);
      synth.Set(kSlotSampleLoop, loops);
      synth.Set(kSlotSampleFadeIn, 0.1);
      synth.Set(kSlotSampleFadeOut, 0.1);
      if (moves) synth.Link(kOwnLfo, kSlotPulseWidth, 0.1);
      // The first notes of all wait for memory from the system.
      for (int note = 0; note < 8; ++note) synth.On(52 + 2 * note, 100);
      synth.Render(kFrames);
      for (int note = 0; note < 8; ++note) synth.Off(52 + 2 * note);
      synth.Render(48000);
      for (int note = 0; note < 8; ++note) synth.On(52 + 2 * note, 100);
      for (double& block : blocks) {
        const double start = Now();
        synth.Render(kFrames);
        block = std::min(block, Now() - start);
      }
    }
    double sum = 0;
    for (double block : blocks) sum += block;
    state.SetIterationTime(sum / kBlocks);
    state.counters["worst_us"] = 1e6 * *std::max_element(blocks.begin(), blocks.end());
  }
}

#define SAMPLES(name, stretched, loops, moves)              \
  BENCHMARK_CAPTURE(Samples, name, stretched, loops, moves) \
      ->UseManualTime()                                     \
      ->Iterations(1)                                       \
      ->Unit(benchmark::kMicrosecond)
SAMPLES(Resampled, false, false, false);
SAMPLES(Stretched, true, false, false);
SAMPLES(ResampledLoop, false, true, false);
SAMPLES(StretchedLoop, true, true, false);
SAMPLES(ResampledMoving, false, false, true);
SAMPLES(StretchedMoving, true, false, true);

}  // namespace
