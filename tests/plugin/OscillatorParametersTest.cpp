#include "plugin/OscillatorParameters.h"

#include <gtest/gtest.h>

#include <set>
#include <vector>

#include "engine/ParamIndex.h"
#include "plugin/PluginInfo.h"
#include "support/ParameterRow.h"

namespace zarvine {
namespace {

using iplug::IParam;

std::vector<IParam> Define() {
  std::vector<IParam> params(kParameters);
  DefineOscillatorParameters(params);
  return params;
}

TEST(OscillatorParameters, FollowTheTable) {
  const std::vector<IParam> params = Define();
  const ParameterRow rows[] = {
      {0, "Volume 1", "%", 50, 0, 500, "50.0"},
      {1, "Waveform 1", "", 0, 0, 10, "Sine"},
      {18, "Osc On 1", "", 1, 0, 1, "on"},
      {219 + 18, "Osc On 2", "", 0, 0, 1, "off"},
      {7 * 219 + 41, "Cutoff 8", "Hz", 20000, 1, 20000, "20000"},
      {51, "MIDI Map 1", "", 4095, 0, 4095, "4095"},
      {2 * 219 + 62, "Rate LFO 2 3", "", 2, 0.1, 100, "2.00 Hz"},
      {91, "Release LFO 4 1", "ms", 300, 0.1, 9999.9, "300.0"},
      {93, "Arp Rate 1", "", 2.1, 0.1, 100, "1/4"},
      {2 * 219 + 104, "Gate 5 3", "", 1, 0, 1, "1.00"},
      {131, "Pitch 16 1", "st", 0, -24, 24, "0"},
      {163, "Arp Joint 16 1", "", 0, 0, 1, "off"},
      {179, "C# 1", "cents", 0, -1, 1, "0.0"},
      {193, "Start Phase LFO 4 1", "deg", 0, 0, 360, "0"},
      {194, "Hold LFO 1 1", "", 0, 0, 1, "off"},
      {214, "", "", 0, 0, 1, "0"},
      {218, "AM Gain 1", "%", 100, 0, 100, "100.0"},
      {2354, "Arp Rnd Len 1", "", 0, 0, 1, "0.00"},
      {2391, "Spectral Blend 8", "", 0, 0, 8, "Subtract"},
      {2393, "Sample Resample 1", "", 1, 0, 1, "on"},
      {3495, "ARP/SEQ 1 step trigger", "", 0.5, 0, 1, "0.50"},
  };
  ExpectRows(params, rows);
}

TEST(OscillatorParameters, EverySlotButOneIsDefinedAndNamedOnce) {
  const std::vector<IParam> params = Define();
  std::set<std::string> names;
  for (int o = 0; o < kOscillators; ++o) {
    for (int slot = 0; slot < kBlockSlots; ++slot) {
      const std::string name = params[size_t(ParamIndex::Block(o, slot))].Name();
      if (slot == kSlotZeroCrossSnap) continue;
      EXPECT_FALSE(name.empty()) << slot;
      EXPECT_TRUE(names.insert(name).second) << name;
    }
  }
  const auto automated = [&](int slot) { return params[size_t(slot)].CanAutomate(); };
  for (int slot = 0; slot < kBlockSlots; ++slot) {
    const bool fixed = slot == kSlotMidiMap || (slot >= kSlotStepGate && slot < kSlotFxOn) ||
                       (slot >= kSlotNoteTuning && slot < kSlotLfoStartPhase);
    EXPECT_EQ(automated(slot), !fixed) << slot;
  }
}

TEST(OscillatorParameters, ShowWhatTheirSwitchesSay) {
  std::vector<IParam> params = Define();
  params[94].Set(0);  // "Arp Sync"
  EXPECT_EQ(params[93].Display(), "2.10 Hz");
  params[54].Set(1);  // "Sync" of LFO 1
  EXPECT_EQ(params[52].Display(2.1), "1/4");
  EXPECT_EQ(params[30].Display(2.5), "Darkn 50% Add");
  EXPECT_EQ(params[178].Display(-0.5), "-50.0");
}

}  // namespace
}  // namespace zarvine
