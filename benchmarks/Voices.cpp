// What one more voice costs: nanoseconds for each of its frames, as the slope between 8 and 32
// held notes of one oscillator.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "SteadyTime.h"
#include "engine/ParamIndex.h"
#include "support/TestEngine.h"

using namespace zarvine;

namespace {

// 40 blocks of 128 are 5,120 frames, or 107 ms at 48 kHz.
constexpr int kFrames = 128, kBlocks = 40, kSpan = kFrames * kBlocks;

struct Setting {
  int param;
  double value;
};
using Patch = std::vector<Setting>;

constexpr int kLinkLfo = -1;  // instead of a parameter: LFO 1 moves the cutoff

struct Player {
  TestEngine synth{48000, kFrames};
  std::vector<double> sidechain = std::vector<double>(kFrames);

  Player(const Patch& patch, int notes) {
    synth.engine.filterOversampling = 2;
    for (size_t i = 0; i < sidechain.size(); ++i) sidechain[i] = std::sin(0.2 * double(i));
    for (const Setting& setting : patch) {
      if (setting.param == kLinkLfo)
        synth.Link(kOwnLfo, kSlotCutoff, setting.value);
      else
        synth.Set(setting.param, setting.value);
    }
    // Comes after the patch, since the parameters just set decide whether the engine gets a
    // sidechain at all.
    if (synth.engine.params.IsOn(kSlotVocoder) || synth.engine.params.IsOn(kSlotSidechainFm))
      synth.engine.SetSidechainInput(sidechain.data(), sidechain.data());
    // Set before the first key goes down, so that there is a voice for each: 8 notes are the keys
    // 40 to 47, 32 notes 40 to 71.
    synth.Set(kParamPolyphony, notes);
    for (int i = 0; i < notes; ++i) synth.On(40 + i);
    // One second of sound goes by first, so Run() measures held notes and not their beginning.
    synth.Render(48000);
  }
  void Run() { benchmark::DoNotOptimize(synth.Render(kSpan)); }
};

void Voices(benchmark::State& state, const Patch& patch) {
  SteadyTime time;
  // The two differ only in their number of notes. Subtracting their times takes away what the
  // engine costs however much it plays, and leaves 24 voices.
  Player few(patch, 8), many(patch, 32);
  for (auto _ : state) {
    std::vector<double> slopes(101);
    for (double& slope : slopes)
      slope = time.Measure([&] { many.Run(); }) - time.Measure([&] { few.Run(); });
    // The machine is shared, and others can only make us slower.
    std::nth_element(slopes.begin(), slopes.begin() + 25, slopes.end());
    // The 26th smallest of 101 slopes, in seconds: 1.2288 ms by 24 * 5,120 voice frames gives 10
    // ns.
    state.SetIterationTime(slopes[25] / (24 * kSpan));
  }
}

// The part of a core that 128 plain sines take while they sound, in percent.
void ManySines(benchmark::State& state) {
  SteadyTime time;
  Player player({}, 128);
  for (auto _ : state) {
    std::vector<double> times(41);
    for (double& each : times) each = time.Measure([&] { player.Run(); });
    std::nth_element(times.begin(), times.begin() + 10, times.end());
    state.SetIterationTime(times[10]);
    // 5,120 frames last 106.7 ms, so 1.067 ms of work is one percent.
    state.counters["percent_of_a_core"] = 100 * times[10] / (kSpan / 48000.0);
  }
}

// The waveform goes to the end of the list and is applied last, so it would win over a waveform
// within `more`.
Patch Saw(Patch more = {}) {
  more.push_back({kSlotWaveform, kWaveSawUp});
  return more;
}
Patch Filtered(int style) {
  return Saw({{kSlotFilterType, 1}, {kSlotFilterStyle, double(style)}, {kSlotCutoff, 2000}});
}
Patch Unison(int voices) {
  return Saw({{kSlotUnison, double(voices)}, {kSlotDetune, 50}, {kSlotWidth, 100}});
}

// One iteration is enough, as Voices() repeats its measurement itself. A patch whose commas stand
// only in braces needs parentheses around it, or the preprocessor would take it for several
// arguments.
#define VOICES(name, patch) BENCHMARK_CAPTURE(Voices, name, patch)->UseManualTime()->Iterations(1)
BENCHMARK(ManySines)->UseManualTime()->Iterations(1);
VOICES(Sine, Patch{});
VOICES(Saw, Saw());
VOICES(SawLadder, Filtered(0));
VOICES(SawDiode, Filtered(1));
VOICES(SawStateVariable, Filtered(2));
VOICES(SawNinetyDegrees, Filtered(3));
VOICES(Unison8, Unison(8));
VOICES(Unison16, Unison(16));
VOICES(Vocoder, Saw({{kSlotVocoder, 1}}));
VOICES(Triangle, (Patch{{kSlotWaveform, kWaveTriangle}}));
VOICES(BentSaw, Saw({{kSlotPulseWidth, 30}}));
VOICES(Effects, Saw({{kSlotFxOn, 1}, {kSlotFxMix, 50}, {kSlotCrushMix, 50}, {kSlotBitDepth, 8}}));
VOICES(MovingLadder, Saw({{kSlotFilterType, 1},
                          {kSlotFilterEnvAmount, 20},
                          {kSlotFilterDecay, 9000},
                          {kSlotDecay, 9000},
                          {kSlotCutoff, 800}}));
// The entry with kLinkLfo makes Player call Link() with 0.2 instead of setting a parameter.
VOICES(LadderWithLfo, Saw({{kSlotFilterType, 1}, {kSlotCutoff, 800}, {kLinkLfo, 0.2}}));
VOICES(LadderWithNoteLfo, Saw({{kSlotFilterType, 1},
                               {kSlotCutoff, 800},
                               {kLinkLfo, 0.2},
                               {LfoSlot(0, kLfoRetrigger), 1}}));
VOICES(SineWithFm, (Patch{{kSlotSidechainFm, 1}}));
VOICES(SawWithFm, Saw({{kSlotSidechainFm, 1}}));

}  // namespace
