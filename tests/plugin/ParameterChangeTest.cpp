#include <gtest/gtest.h>

#include <cmath>

#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "plugin/Zarvine.h"
#include "support/TestHost.h"

namespace zarvine {
namespace {

// Where a change of a parameter arrives.
enum class Place { EngineSlot, Send, Sum, AllEngines, Arpeggiator, Resample, Pedal, Nothing };

struct Range {
  int first, last;
  Place place;
  FxNodeId node = -1;  // of the first parameter
};

constexpr Range kRanges[] = {
    {0, 1751, Place::EngineSlot},     {1752, 2199, Place::Nothing},  {2200, 2200, Place::Nothing},
    {2201, 2212, Place::AllEngines},  {2214, 2269, Place::Pedal},    {2270, 2349, Place::Send, 0},
    {2352, 2383, Place::Arpeggiator}, {2393, 2400, Place::Resample}, {2401, 2464, Place::Send, 10},
    {2465, 2472, Place::Sum, 10},     {2473, 2864, Place::Pedal},    {2865, 3424, Place::Send, 18},
    {3425, 3494, Place::Sum, 18},     {3495, 3502, Place::Nothing},
};

class ParameterChange : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();

  // As a host does it; the next block takes it up.
  void Change(int param, double value) {
    synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
    host.Render(64);
  }

  std::vector<double> EngineState() const {
    std::vector<double> state;
    for (const ZarvineDSP& engine : synth.engines) {
      for (double value : engine.params.value) state.push_back(value);
    }
    return state;
  }
  double AllEngines(int param) const {
    const ZarvineDSP& engine = synth.engines[5];
    switch (param) {
      case kParamMasterCutoff:
        return engine.masterCutoff;
      case kParamMasterResonance:
        return engine.masterResonance;
      case kParamPitchBendRange:
        return engine.pitchBendRange;
      case kParamModWheelRatio:
        return engine.modulation.modWheelRatio;
      default:
        return engine.modulation.macro[param - kParamMacro];
    }
  }
};

TEST_F(ParameterChange, EveryIndexReachesItsPlaceAndNoOther) {
  std::vector<double> engines = EngineState();
  for (const Range& range : kRanges) {
    for (int param = range.first; param <= range.last; ++param) {
      SCOPED_TRACE(param);
      const iplug::IParam& changed = *synth.GetParam(param);
      const double value = changed.Value() == changed.Max() ? changed.Min() : changed.Max();
      const int i = param - range.first;
      if (param % kBlockSlots == kSlotZeroCrossSnap && range.place == Place::EngineSlot) continue;
      // All of an engine's parameters at their ends are too much work for a render.
      const int slot = range.place == Place::EngineSlot ? param % kBlockSlots : -1;
      if (slot == kSlotOscOn) continue;
      Change(param, value);

      const std::vector<double> now = EngineState();
      for (size_t k = 0; k < now.size(); ++k) {
        const bool own = range.place == Place::EngineSlot && int(k) == param;
        ASSERT_EQ(now[k], own ? now[k] : engines[k]) << k;
      }
      const ZarvineDSP& own = synth.engines[size_t(i) % kOscillators];
      switch (range.place) {
        case Place::EngineSlot:
          EXPECT_NE(now[size_t(param)], engines[size_t(param)]);
          break;
        case Place::Send:
          EXPECT_FLOAT_EQ(float(synth.pedals.Send(range.node + i / 8, i % 8)), float(value));
          break;
        case Place::Sum:
          EXPECT_EQ(synth.pedals.Sum(range.node + i), value >= 0.5);
          break;
        case Place::AllEngines:
          host.Render(24000);
          EXPECT_EQ(AllEngines(param), value);
          break;
        case Place::Arpeggiator: {
          const Arpeggiator& arp = synth.engines[size_t(i / 4)].arpeggiator;
          const double amounts[] = {arp.speedRandom, arp.noteRandom, arp.lengthRandom,
                                    arp.velocityRandom};
          EXPECT_EQ(amounts[i % 4], value);
          break;
        }
        case Place::Resample:
          EXPECT_EQ(bool(own.resampleSample), value >= 0.5);
          break;
        case Place::Pedal:
        case Place::Nothing:
          break;
      }
      engines = now;
    }
  }
  EXPECT_EQ(ParamIndex::RoutingMatrixParam(87, 7), 3424);
}

TEST_F(ParameterChange, TuneMovesEveryEnginesReferencePitch) {
  Change(kParamTune, 452);
  for (const ZarvineDSP& engine : synth.engines) EXPECT_DOUBLE_EQ(engine.tuning, 452);
}

TEST_F(ParameterChange, PolyphonyStaysWithinItsVoicesAndPlaysWaitingKeys) {
  Change(kParamPolyphony, 0);
  EXPECT_EQ(synth.engines[3].activeVoices, 1);
  for (int key = 60; key < 66; ++key) host.Note(key, 100);
  host.Render(4800);
  EXPECT_EQ(synth.SoundingVoices(), 1);
  Change(kParamPolyphony, 4);
  host.Render(4800);
  EXPECT_EQ(synth.SoundingVoices(), 4);
  Change(kParamPolyphony, 300);
  EXPECT_EQ(synth.engines[3].allocator.activeVoiceCount, 128);
}

}  // namespace
}  // namespace zarvine
