// How many times faster than real time the whole instrument plays on one core.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

#include "SteadyTime.h"
#include "plugin/Zarvine.h"
#include "support/TestHost.h"

using namespace zarvine;

namespace {

constexpr double kRate = 48000;
constexpr int kFrames = 256, kBlocks = 40;

struct Setting {
  int param;
  double value;
};
using Patch = std::vector<Setting>;

void Plays(benchmark::State& state, const Patch& patch, int notes) {
  TestHost host(iplug::Deliverable::Vst3, kRate, kFrames);
  Zarvine& synth = host.Make<Zarvine>();
  for (const Setting& setting : patch) {
    synth.HostSetParameter(setting.param, synth.GetParam(setting.param)->Normalize(setting.value));
  }
  for (int i = 0; i < notes; ++i) host.Note(48 + 3 * i, 100);
  host.Render(48000);

  std::vector<std::vector<double>> channels(20, std::vector<double>(kFrames));
  double* outputs[20];
  for (size_t c = 0; c < 20; ++c) outputs[c] = channels[c].data();
  double* inputs[] = {channels[16].data(), channels[17].data(), channels[18].data(),
                      channels[19].data()};
  SteadyTime time;
  std::vector<double> times(25);
  for (auto _ : state) {
    for (double& t : times) {
      t = time.Measure([&] {
        for (int i = 0; i < kBlocks; ++i) {
          synth.HostBlock(inputs, outputs, kFrames, nullptr, 0, nullptr);
        }
      });
    }
    std::nth_element(times.begin(), times.begin() + 6, times.end());
    state.SetIterationTime(times[6] / kBlocks);  // of a block
    state.counters["speed"] = kFrames / kRate / (times[6] / kBlocks);
    state.counters["voices"] = synth.SoundingVoices();
  }
}

// Eight oscillators with a filter each, through delay and reverb.
Patch Full() {
  Patch patch = {{kParamDelayMix, 30}, {kParamReverbMix, 30}};
  for (int o = 0; o < kOscillators; ++o) {
    const auto set = [&](int slot, double value) {
      patch.push_back({ParamIndex::Block(o, slot), value});
    };
    set(kSlotOscOn, 1);
    set(kSlotWaveform, kWaveSawUp);
    set(kSlotFilterType, 1);
    set(kSlotCutoff, 2000);
    patch.push_back({ParamIndex::RoutingMatrixParam(kPedalDelay, o), 1});
    patch.push_back({ParamIndex::RoutingMatrixParam(kPedalReverb, o), 1});
  }
  return patch;
}

#define PLAYS(name, patch, notes) \
  BENCHMARK_CAPTURE(Plays, name, patch, notes)->UseManualTime()->Iterations(1)
PLAYS(Idle, Patch{}, 0);
PLAYS(DefaultPatch, Patch{}, 8);
PLAYS(EightOscillators, Full(), 8);

}  // namespace
