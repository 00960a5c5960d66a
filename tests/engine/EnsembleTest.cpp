// All eight oscillators at once, each free to modulate the others.
#include <gtest/gtest.h>
#include <unistd.h>

#include <cmath>
#include <fstream>
#include <memory>
#include <random>

#include "dsp/AWTables.h"
#include "dsp/ExchangeLanes.h"
#include "framework/core/IParam.h"
#include "plugin/OscillatorParameters.h"
#include "support/AllocationCounter.h"
#include "support/TestEngine.h"

using namespace zarvine;

namespace {

constexpr int kFrames = 512;

struct Ensemble {
  ExchangeLanes lanes;
  std::unique_ptr<TestEngine> synths[kOscillators];
  OscillatorState* all[kOscillators];
  double left[kFrames], right[kFrames], taps[kSendBanks][2][kFrames];

  Ensemble() {
    lanes.SetCapacity(kFrames);
    for (int i = 0; i < kOscillators; ++i) {
      synths[i] = std::make_unique<TestEngine>(48000, kFrames, i);
      all[i] = &synths[i]->engine;
    }
    for (OscillatorState* each : all) each->others = all;
  }
  ZarvineDSP& Engine(int i) { return synths[i]->engine; }

  // `sendsTo` has a bit for each target, `banks` one for each way to modulate it.
  void Connect(int source, unsigned sendsTo, unsigned banks) {
    ZarvineDSP& engine = Engine(source);
    for (int t = 0; t < kOscillators; ++t) {
      ExchangeLanes::Target& target = lanes.targets[t];
      LaneBus* const buses[kSendBanks] = {&target.dfm, &target.afm, &target.am,
                                          &target.blend[source]};
      ZarvineDSP& other = Engine(t);
      const bool sends = t != source && sendsTo >> t & 1;
      other.routedSource[source] = sends;
      for (int bank = 0; bank < kSendBanks; ++bank)
        engine.sends[bank][t] = sends && banks >> bank & 1 ? buses[bank] : nullptr;
      other.blendInputs[source] = {};
      if (engine.sends[kSendBlend][t]) {
        other.blendInputs[source].lanes = &target.blend[source];
        other.blendInputs[source].value = source * 3.1;
        other.blendInputs[source].velocity = 0.1;
      }
      other.dfmInput = &target.dfm;
      other.afmInput = &target.afm;
      other.amInput = &target.am;
    }
    engine.monoMix = &lanes.sources[source].monoMix;
    engine.keyLevels = &lanes.sources[source].keyLevel;
    for (OscillatorState* each : all) each->oscSources[source] = engine.monoMix;
  }

  void Render(int i) {
    double* outputs[] = {left, right};
    Engine(i).ProcessBlock(outputs);
  }
};

double ResidentMegabytes() {
  std::ifstream file("/proc/self/statm");
  double pages = 0;
  file >> pages >> pages;
  return pages * double(sysconf(_SC_PAGESIZE)) / 1e6;
}

}  // namespace

TEST(Ensemble, IdlesInLittleMemory) {
#ifdef __SANITIZE_THREAD__
  GTEST_SKIP() << "the sanitizer keeps a copy of all memory";
#endif
  AWTables::Instance();
  const double before = ResidentMegabytes();
  const auto ensemble = std::make_unique<Ensemble>();
  EngineBlock block;
  block.frames = kFrames;
  for (int i = 0; i < kOscillators; ++i) {
    ensemble->lanes.BeginBlock(kFrames);
    ensemble->Engine(i).BeginBlock(block);
    ensemble->Engine(i).ProcessLfos();
    ensemble->Render(i);
  }
  EXPECT_LT(ResidentMegabytes() - before, 40);  // the tables of all waves take as much again
}

// Whatever is played and turned, the sound stays finite and the audio thread never allocates.
TEST(Ensemble, SurvivesEverythingAtOnce) {
  std::vector<iplug::IParam> params(kOscillators * kBlockSlots + 2000);
  DefineOscillatorParameters(params);
  AWTables::Instance();
  Ensemble ensemble;
  std::mt19937 random(5);
  const auto upTo = [&](int n) { return int(random() % unsigned(n)); };
  std::vector<float> wave(5000);
  for (size_t i = 0; i < wave.size(); ++i) wave[i] = float(std::sin(0.07 * double(i)));
  for (int i = 0; i < kOscillators; ++i) {
    ZarvineDSP& engine = ensemble.Engine(i);
    engine.sample.Set(std::make_shared<const SampleBuffer>(wave, 44100));
    for (int link = 0; link < 12; ++link) {
      ensemble.synths[i]->Link(SharedModSource(upTo(kSharedModSources)), upTo(kModulationSlots),
                               upTo(200) / 100.0 - 1);
      ensemble.synths[i]->Link(OwnModSource(upTo(kOwnModSources)), upTo(kModulationSlots),
                               upTo(200) / 100.0 - 1);
    }
  }

  EngineBlock block;
  block.frames = kFrames;
  double peak = 0;
  const AllocationCounter counter;
  for (int n = 0; n < 150; ++n) {
    for (int i = 0; i < kOscillators; ++i) {
      ZarvineDSP& engine = ensemble.Engine(i);
      const int slot = upTo(kBlockSlots);
      const iplug::IParam& param = params[size_t(slot)];
      if (slot != kSlotOscOn && slot != kSlotZeroCrossSnap)
        engine.SetParam(slot, param.Min() + (param.Max() - param.Min()) * upTo(101) / 100);
      if (upTo(20) == 0) engine.SetParam(kSlotWaveform, upTo(kWaveSample + 1));
      engine.SetParam(kSlotZeroCrossSnap, n / 100 % 2);
      engine.BeginBlock(block);
      const int key = 30 + upTo(70);
      using Midi = iplug::IMidiMsg;
      engine.ProcessMidiMsg(Midi::Make(Midi::kNoteOn, 0, key, 1 + upTo(127), upTo(kFrames)));
      engine.ProcessMidiMsg(Midi::Make(Midi::kNoteOff, 0, 30 + upTo(70), 0, upTo(kFrames)));
      engine.ProcessLfos();
    }
    ensemble.lanes.BeginBlock(kFrames);
    for (int i = 0; i < kOscillators; ++i) {
      ensemble.Connect(i, n % 3 ? unsigned(n / 7 * 37 + i) : 0, unsigned(n / 11 + i));
      ensemble.Render(i);
      for (double x : ensemble.left) peak = std::max(peak, std::isfinite(x) ? std::abs(x) : 1e300);
    }
    block.beatPosition += 0.01;
  }
  EXPECT_EQ(counter.Allocations(), 0);
  EXPECT_LT(peak, 1e6);
  EXPECT_GT(peak, 0.01);
}
