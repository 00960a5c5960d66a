// How many times faster than real time the whole instrument plays on one core.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <memory>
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

// Plays blocks as a host does, one instance after the other, and tells the seconds that all of them
// take for one block.
double BlockSeconds(const std::vector<Zarvine*>& synths) {
  std::vector<std::vector<double>> channels(20, std::vector<double>(kFrames));
  double* outputs[20];
  for (size_t c = 0; c < 20; ++c) outputs[c] = channels[c].data();
  double* inputs[] = {channels[16].data(), channels[17].data(), channels[18].data(),
                      channels[19].data()};
  SteadyTime time;
  std::vector<double> times(25);
  for (double& t : times) {
    t = time.Measure([&] {
      for (int i = 0; i < kBlocks; ++i)
        for (Zarvine* synth : synths) {
          synth->HostBlock(inputs, outputs, kFrames, nullptr, 0, nullptr);
        }
    });
  }
  std::nth_element(times.begin(), times.begin() + 6, times.end());
  return times[6] / kBlocks;
}

void Plays(benchmark::State& state, const Patch& patch, int notes) {
  TestHost host(iplug::Deliverable::Vst3, kRate, kFrames);
  Zarvine& synth = host.Make<Zarvine>();
  for (const Setting& setting : patch) {
    synth.HostSetParameter(setting.param, synth.GetParam(setting.param)->Normalize(setting.value));
  }
  for (int i = 0; i < notes; ++i) host.Note(48 + 3 * i, 100);
  host.Render(48000);
  for (auto _ : state) {
    const double seconds = BlockSeconds({&synth});
    state.SetIterationTime(seconds);
    state.counters["speed"] = kFrames / kRate / seconds;
    state.counters["voices"] = synth.SoundingVoices();
  }
}

// A project's instances that don't play: together they touch more than a processor's caches hold.
void TwentyIdle(benchmark::State& state) {
  std::vector<std::unique_ptr<TestHost>> hosts(20);
  std::vector<Zarvine*> synths;
  for (auto& host : hosts) {
    host = std::make_unique<TestHost>(iplug::Deliverable::Vst3, kRate, kFrames);
    synths.push_back(&host->Make<Zarvine>());
    host->Render(4800);
  }
  for (auto _ : state) state.SetIterationTime(BlockSeconds(synths));
}
BENCHMARK(TwentyIdle)->UseManualTime()->Iterations(1)->Unit(benchmark::kMicrosecond);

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
