#include "engine/Ensemble.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cmath>
#include <fstream>
#include <memory>
#include <random>

#include "dsp/AWTables.h"
#include "plugin/GlobalParameters.h"
#include "plugin/OscillatorParameters.h"
#include "plugin/PluginInfo.h"
#include "support/AllocationCounter.h"

namespace zarvine {
namespace {

constexpr int kFrames = 512;

// All eight oscillators, on and at their defaults.
struct Stage {
  std::vector<iplug::IParam> params = std::vector<iplug::IParam>(kParameters);
  std::array<ZarvineDSP, kOscillators> engines{ZarvineDSP(0), ZarvineDSP(1), ZarvineDSP(2),
                                               ZarvineDSP(3), ZarvineDSP(4), ZarvineDSP(5),
                                               ZarvineDSP(6), ZarvineDSP(7)};
  PedalBoard pedals{[this](int param) { return params[size_t(param)].Value(); }};
  Ensemble ensemble{engines, pedals, [](int, const double*, const double*) {}, [](int, int) {}};
  std::array<OscillatorState*, kOscillators> all;
  std::array<double, kFrames> left, right;
  EngineBlock time;

  Stage() {
    AWTables::Instance();  // built before anything plays
    DefineOscillatorParameters(params);
    DefineGlobalParameters(params);
    time.frames = kFrames;
    for (size_t o = 0; o < kOscillators; ++o) {
      ZarvineDSP& engine = engines[o];
      all[o] = &engine;
      engine.others = all.data();
      for (int slot = 0; slot < kBlockSlots; ++slot) {
        engine.SetParam(slot, params[size_t(slot)].Default());
      }
      engine.SetParam(kSlotOscOn, 1);
      engine.Reset(48000, kFrames);
    }
    pedals.InitPedals(48000);
    ensemble.FitBuffers(kFrames);
  }

  void Begin() {
    left.fill(0);
    right.fill(0);
    for (ZarvineDSP& engine : engines) engine.BeginBlock(time);
  }

  // With what each engine's parameters say of its targets.
  void Render() {
    for (ZarvineDSP& engine : engines) engine.ProcessLfos();
    ensemble.BeginBlock({nullptr, {left.data(), right.data()}, 0, kFrames, 120});
    for (int o = 0; o < kOscillators; ++o) {
      const SlotValues& values = engines[size_t(o)].params;
      ensemble.oscillators[size_t(o)].routing = {
          .on = true,
          .dfm = values.IsOn(kSlotDfm),
          .afm = values.IsOn(kSlotAfm),
          .am = values.IsOn(kSlotAm),
          .solo = false,
          .sendMask = values.Whole(kSlotSendTo) & 0xff & ~(1 << o),
          .blend = values[kSlotBlend],
      };
    }
    if (!ensemble.FindActivity()) return ensemble.Rest();
    ensemble.ConnectModulationSources();
    for (ZarvineDSP& engine : engines) engine.ProcessArpeggiator();
    ensemble.FindModulatedBlends();
    ensemble.Connect(0);
    ensemble.Render({});
    ensemble.Mix();
  }

  void Play(int oscillator, uint8_t kind, int key, int velocity, int at = 0) {
    engines[size_t(oscillator)].ProcessMidiMsg(iplug::IMidiMsg::Make(kind, 0, key, velocity, at));
  }
  double Peak() const {
    double peak = 0;
    for (double x : left) peak = std::max(peak, std::isfinite(x) ? std::abs(x) : 1e300);
    return peak;
  }
};

double ResidentMegabytes() {
  std::ifstream file("/proc/self/statm");
  double pages = 0;
  file >> pages >> pages;
  return pages * double(sysconf(_SC_PAGESIZE)) / 1e6;
}

TEST(Ensemble, IdlesInLittleMemory) {
#ifdef __SANITIZE_THREAD__
  GTEST_SKIP() << "the sanitizer keeps a copy of all memory";
#endif
  const double before = ResidentMegabytes();
  const auto stage = std::make_unique<Stage>();
  stage->Begin();
  stage->Render();
  EXPECT_LT(ResidentMegabytes() - before, 40);
}

TEST(Ensemble, AModulatorIsHeardInOthersAlone) {
  Stage stage;
  ZarvineDSP& modulator = stage.engines[3];
  modulator.SetParam(kSlotSendTo, 1 << 5);
  modulator.SetParam(kSlotDfm, 1);
  const auto play = [&](int oscillator) {
    stage.Begin();
    stage.Play(oscillator, iplug::IMidiMsg::kNoteOn, 60, 127);
    for (int block = 0; block < 8; ++block) {
      if (block > 0) stage.Begin();
      stage.Render();
    }
    return stage.Peak();
  };
  EXPECT_LT(play(3), 1e-6);
  EXPECT_GT(play(5), 0.01);
}

// Whatever is played and turned, the sound stays finite and the audio thread never allocates.
TEST(Ensemble, SurvivesEverythingAtOnce) {
  Stage stage;
  std::mt19937 random(5);
  const auto upTo = [&](int n) { return int(random() % unsigned(n)); };
  std::vector<float> wave(5000);
  for (size_t i = 0; i < wave.size(); ++i) wave[i] = float(std::sin(0.07 * double(i)));
  for (ZarvineDSP& engine : stage.engines) {
    engine.sample.Set(std::make_shared<const SampleBuffer>(wave, 44100));
    const auto link = [&](auto& rows, int sources) {
      rows[upTo(sources)][upTo(kModulationSlots)] = upTo(200) / 100.0 - 1;
    };
    for (int i = 0; i < 12; ++i) {
      link(engine.modulation.depths.shared, kSharedModSources);
      link(engine.modulation.depths.own, kOwnModSources);
    }
    engine.modulation.routesDirty = true;
  }

  double peak = 0;
  const AllocationCounter counter;
  for (int n = 0; n < 150; ++n) {
    stage.Begin();
    for (int o = 0; o < kOscillators; ++o) {
      ZarvineDSP& engine = stage.engines[size_t(o)];
      const int slot = upTo(kBlockSlots);
      const iplug::IParam& param = stage.params[size_t(slot)];
      if (slot != kSlotOscOn && slot != kSlotZeroCrossSnap) {
        engine.SetParam(slot, param.Min() + (param.Max() - param.Min()) * upTo(101) / 100);
      }
      if (upTo(20) == 0) engine.SetParam(kSlotWaveform, upTo(kWaveSample + 1));
      if (upTo(20) == 0) engine.SetParam(kSlotSendTo, upTo(256));
      engine.SetParam(kSlotZeroCrossSnap, n / 100 % 2);
      stage.Play(o, iplug::IMidiMsg::kNoteOn, 30 + upTo(70), 1 + upTo(127), upTo(kFrames));
      stage.Play(o, iplug::IMidiMsg::kNoteOff, 30 + upTo(70), 0, upTo(kFrames));
    }
    stage.Render();
    peak = std::max(peak, stage.Peak());
    stage.time.beatPosition += 0.01;
  }
  EXPECT_EQ(counter.Allocations(), 0);
  EXPECT_LT(peak, 1e6);
  EXPECT_GT(peak, 0.01);
}

}  // namespace
}  // namespace zarvine
