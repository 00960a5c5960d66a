// What one more voice costs: nanoseconds for each of its frames, as the slope between 8 and 32
// held notes.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

#include "SteadyTime.h"
#include "support/TestOscillator.h"

using namespace zarvine;

namespace {

constexpr int kBlocks = 40, kFrames = 128;

struct Setting {
  int slot;
  double value;
};
using Patch = std::vector<Setting>;

struct Player {
  TestOscillator osc;
  std::vector<double> left = std::vector<double>(kFrames), right = left;

  Player(const Patch& patch, int notes) {
    osc.activeVoices = notes;
    for (const Setting& setting : patch) osc.params[setting.slot] = setting.value;
    for (int i = 0; i < notes; ++i) osc.Play(40 + i, 1, i);
    osc.Render(48000);
    osc.sound.channels.assign(2, {});
  }
  void Run() {
    for (int i = 0; i < kBlocks; ++i) osc.Render(kFrames);
    for (auto& channel : osc.sound.channels) channel.clear();
  }
};

void Voices(benchmark::State& state, const Patch& patch) {
  SteadyTime time;
  Player few(patch, 8), many(patch, 32);
  for (auto _ : state) {
    std::vector<double> slopes(101);
    for (double& slope : slopes)
      slope = time.Measure([&] { many.Run(); }) - time.Measure([&] { few.Run(); });
    std::nth_element(slopes.begin(), slopes.begin() + 25, slopes.end());  // others slow us down
    state.SetIterationTime(slopes[25] / (24 * kBlocks * kFrames));
  }
}

Patch Saw(Patch more = {}) {
  more.push_back({kSlotWaveform, kWaveSawUp});
  return more;
}
Patch Filtered(int style) {
  return Saw({{kSlotFilterType, 1}, {kSlotFilterStyle, double(style)}, {kSlotCutoff, 2000}});
}
Patch Unison(int voices) {
  return Saw({{kSlotUnison, double(voices)}, {kSlotDetune, 0.5}, {kSlotWidth, 1}});
}

#define VOICES(name, patch) BENCHMARK_CAPTURE(Voices, name, patch)->UseManualTime()->Iterations(1)
VOICES(Sine, Patch{});
VOICES(Saw, Saw());
VOICES(SawLadder, Filtered(0));
VOICES(SawDiode, Filtered(1));
VOICES(SawStateVariable, Filtered(2));
VOICES(SawNinetyDegrees, Filtered(3));
VOICES(Unison8, Unison(8));
VOICES(Unison16, Unison(16));

}  // namespace
