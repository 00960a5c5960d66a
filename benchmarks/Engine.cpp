// What an oscillator's engine costs in a block of 512 frames: with no note, and with 128 held
// notes. "core" is the share of one processor core at 48 kHz.
#include <benchmark/benchmark.h>

#include "SteadyTime.h"
#include "engine/ParamIndex.h"
#include "support/TestEngine.h"

using namespace zarvine;

namespace {

constexpr int kFrames = 512, kBlocks = 20;

void Engine(benchmark::State& state, int waveform, int notes) {
  TestEngine synth(48000, kFrames);
  synth.Set(kSlotWaveform, waveform);
  synth.Set(kParamPolyphony, 128);
  for (int key = 0; key < notes; ++key) synth.On(key);
  synth.Render(48000);
  double left[kFrames], right[kFrames];
  double* outputs[] = {left, right};
  synth.block.frames = kFrames;

  SteadyTime time;
  double total = 0;
  for (auto _ : state) {
    const double seconds = time.Measure([&] {
      for (int i = 0; i < kBlocks; ++i) {
        synth.engine.BeginBlock(synth.block);
        synth.engine.ProcessLfos();
        synth.engine.ProcessBlock(outputs);
      }
    });
    state.SetIterationTime(seconds / kBlocks);
    total += seconds / kBlocks;
  }
  state.counters["core"] = total / double(state.iterations()) / (kFrames / 48000.0);
}

#define ENGINE(name, ...) \
  BENCHMARK_CAPTURE(Engine, name, __VA_ARGS__)->UseManualTime()->Iterations(50)
ENGINE(Idle, kWaveSine, 0);
ENGINE(Sines128, kWaveSine, 128);
ENGINE(Saws128, kWaveSawUp, 128);

}  // namespace
