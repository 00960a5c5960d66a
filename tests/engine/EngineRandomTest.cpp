// Oscillators that all modulate each other, under random notes and parameters: whatever a player
// or a host does, the sound stays a sound. Most useful with the sanitizers; --gtest_random_seed
// gives other runs.
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "engine/OscillatorOrder.h"
#include "engine/ParamIndex.h"
#include "plugin/OscillatorParameters.h"
#include "plugin/PluginInfo.h"
#include "support/TestEngine.h"

namespace zarvine {
namespace {

using iplug::IMidiMsg;

constexpr int kPlayers = 3, kLongest = 300;

class RandomRun {
 public:
  explicit RandomRun(unsigned seed) : random(seed) {
    DefineOscillatorParameters(params);
    exchange.SetCapacity(kLongest);
    for (int o = 0; o < kOscillators; ++o) {
      rigs.push_back(std::make_unique<TestEngine>(48000, kLongest, o));
      states[o] = &rigs.back()->engine;
      rigs.back()->engine.others = states;
      if (o >= kPlayers) rigs.back()->Set(kSlotOscOn, 0);
    }
    noise.resize(kLongest);
    for (double& value : noise) value = 2 * Part() - 1;
    std::vector<float> wave(20000);
    for (size_t i = 0; i < wave.size(); ++i) wave[i] = float(std::sin(0.03 * double(i)));
    for (int o = 0; o < kPlayers; ++o) {
      Engine(o).sample.Set(std::make_shared<SampleBuffer>(wave, 44100));
    }
  }

  // Whether all output is finite.
  bool RenderBlock() {
    const int frames = 1 + Below(kLongest);
    exchange.BeginBlock(frames);
    OscOrderInput order[kOscillators];
    for (int o = 0; o < kPlayers; ++o) {
      ZarvineDSP& engine = Engine(o);
      engine.BeginBlock({frames, beat, 120, Below(50) > 0, Part(), Below(12), Below(15)});
      for (int i = Below(3); i > 0; --i) Change(engine);
      for (int i = Below(4); i > 0; --i) engine.ProcessMidiMsg(Message(frames));
      engine.ProcessLfos();
      engine.ProcessArpeggiator();
      engine.ClearConnections();
      engine.SetSidechainInput(noise.data(), noise.data());
      order[o] = {engine.params.IsOn(kSlotOscOn), engine.params.Whole(kSlotSendTo), true, true,
                  true};
    }
    for (int o = 0; o < kPlayers; ++o) {
      for (int target = 0; target < kPlayers; ++target) Connect(o, target);
    }
    beat += frames / 24000.0;
    const OscOrder stages = ComputeOscillatorOrder(order);
    bool finite = true;
    for (int s = 0; s < stages.stageCount; ++s) {
      for (int i = 0; i < stages.stages[s].count; ++i) {
        double left[kLongest], right[kLongest];
        double* outputs[] = {left, right};
        Engine(stages.stages[s].oscillators[i]).ProcessBlock(outputs);
        for (int t = 0; t < frames; ++t) finite &= std::isfinite(left[t] + right[t]);
      }
    }
    return finite;
  }

 private:
  ZarvineDSP& Engine(int o) { return rigs[size_t(o)]->engine; }
  int Below(int n) { return int(random() % unsigned(n)); }
  double Part() { return random() / 4294967296.0; }

  void Change(ZarvineDSP& engine) {
    const int slot = Below(kBlockSlots);
    switch (Below(10)) {
      case 0:
        engine.modulation.depths.shared[Below(kSharedModSources)][slot] = 2 * Part() - 1;
        engine.modulation.routesDirty = true;
        break;
      case 1:
        engine.modulation.depths.own[Below(kOwnModSources)][slot] = 2 * Part() - 1;
        for (int l = 0; l < kLfos; ++l) engine.UpdateLfoActive(l);
        break;
      case 2:
        engine.SetParam(kParamMacro + Below(kMacros), 2 * Part() - 1);
        break;
      case 3:
        if (Below(20) == 0) engine.SetParam(kParamPolyphony, 1 + Below(16));
        if (Below(20) == 0) engine.KillAllNotes();
        break;
      default:
        if (slot == kSlotUnison && Below(4)) break;  // 64 waves a voice take their time
        if (slot == kSlotOscOn && Below(4)) break;
        engine.SetParam(slot, params[size_t(slot)].Plain(Part()));
    }
  }

  IMidiMsg Message(int frames) {
    const int offset = Below(frames + 20);
    const uint8_t kinds[] = {IMidiMsg::kNoteOn,         IMidiMsg::kNoteOn,     IMidiMsg::kNoteOff,
                             IMidiMsg::kNoteOff,        IMidiMsg::kController, IMidiMsg::kPitchBend,
                             IMidiMsg::kChannelPressure};
    return {offset, uint8_t(kinds[Below(7)] | Below(16)), uint8_t(Below(256)), uint8_t(Below(256))};
  }

  void Connect(int from, int to) {
    ZarvineDSP &source = Engine(from), &target = Engine(to);
    ExchangeLanes::Target& lanes = exchange.targets[to];
    source.monoMix = &exchange.sources[from].monoMix;
    target.oscSources[from] = source.monoMix;
    target.dfmInput = &lanes.dfm;
    target.afmInput = &lanes.afm;
    target.amInput = &lanes.am;
    if (from == to || !(source.params.Whole(kSlotSendTo) >> to & 1)) return;
    target.routedSource[from] = true;
    source.sends[kSendDfm][to] = &lanes.dfm;
    source.sends[kSendAfm][to] = &lanes.afm;
    source.sends[kSendAm][to] = &lanes.am;
    source.sends[kSendBlend][to] = &lanes.blend[from];
    target.blendInputs[from].lanes = &lanes.blend[from];
    target.blendInputs[from].value = source.params[kSlotBlend];
  }

  std::mt19937 random;
  std::vector<iplug::IParam> params = std::vector<iplug::IParam>(kParameters);
  ExchangeLanes exchange;
  std::vector<std::unique_ptr<TestEngine>> rigs;
  OscillatorState* states[kOscillators] = {};
  std::vector<double> noise;
  double beat = 0;
};

TEST(EngineRandom, StaysFiniteUnderAnyNotesAndParameters) {
  const unsigned first = unsigned(GTEST_FLAG_GET(random_seed));
  for (unsigned seed = first; seed < first + 3; ++seed) {
    RandomRun run(seed);
    for (int block = 0; block < 300; ++block) {
      ASSERT_TRUE(run.RenderBlock()) << "seed " << seed << ", block " << block;
    }
  }
}

}  // namespace
}  // namespace zarvine
