#include "plugin/Zarvine.h"

#include <gtest/gtest.h>

#include <cmath>
#include <thread>

#include "support/TestHost.h"

namespace zarvine {
namespace {

using iplug::IMidiMsg;

// The instrument in a host, at its default patch.
class ZarvineTest : public testing::Test {
 protected:
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();

  void Set(int param, double value) {
    host.Schedule(0, [=, this] {
      host.Plugin().HostSetParameter(param, synth.GetParam(param)->Normalize(value));
    });
  }
  void Set(int oscillator, int slot, double value) {
    Set(ParamIndex::Block(oscillator, slot), value);
  }
  // Without the first moments, in which parameters and envelopes still move.
  double SteadyLevel(int key = 60, int channel = 0) {
    host.Note(key, 100);
    return host.Render(24000).Rms(channel, 12000);
  }
};

// ---- Sound and buses

TEST_F(ZarvineTest, ANoteSoundsOnTheMasterAndDryOnItsOscillatorsBus) {
  host.Note(69, 100, 0, 24000);
  const Sound sound = host.Render(48000);
  ASSERT_EQ(sound.channels.size(), 20u);
  for (int c : {0, 1, 4, 5}) {
    EXPECT_GT(sound.Peak(c), 0.1) << c;
    EXPECT_LE(sound.Peak(c), 8) << c;
  }
  EXPECT_NEAR(sound.Frequency(0, 12000, 24000), 440, 0.1);
  EXPECT_NEAR(sound.Rms(4, 12000, 24000), sound.Rms(0, 12000, 24000), 1e-3);
  for (int c = 0; c < 20; ++c) {
    for (double x : sound.channels[size_t(c)]) ASSERT_TRUE(std::isfinite(x)) << c;
    EXPECT_EQ(sound.Peak(c) > 0, c < 2 || c == 4 || c == 5) << c;
  }
  EXPECT_EQ(host.BlockWork().allocations + host.BlockWork().frees, 0);
}

TEST_F(ZarvineTest, AnOscillatorInThePedalsHasTheirSoundOnItsBus) {
  Set(ParamIndex::RoutingMatrixParam(kPedalDelay, 0), 1);
  Set(kParamDelayTime1, 250);
  Set(kParamDelayTime2, 250);
  Set(kParamDelayMix, 50);
  host.Note(69, 100, 0, 4800);
  const Sound sound = host.Render(48000);
  EXPECT_GT(sound.Peak(4, 0, 4800), 0.05);
  EXPECT_GT(sound.Peak(4, 36000, 42000), 0.01);  // an echo, after the note's own end
  EXPECT_GT(sound.Peak(0, 36000, 42000), 0.01);
}

TEST_F(ZarvineTest, WhileTheEnginesAreBusyBlocksAreSilentAndTimeStands) {
  host.Note(69, 100);
  host.Render(4800);
  EXPECT_GT(synth.capture.levels[kMasterMeter], 0.1f);
  const double beat = synth.engines[0].beatPosition;

  std::unique_lock lock(synth.engineMutex);
  Sound gap;
  std::thread([&] { gap = host.Render(512); }).join();
  lock.unlock();
  for (int c = 0; c < 20; ++c) EXPECT_EQ(gap.Peak(c), 0);
  for (float level : synth.capture.levels) EXPECT_EQ(level, 0);
  EXPECT_EQ(synth.engines[0].beatPosition, beat);

  EXPECT_GT(host.Render(512).Peak(), 0.1);
  EXPECT_NEAR(synth.engines[0].beatPosition - beat, 512 / 48000.0 * 2, 1e-9);
}

TEST_F(ZarvineTest, SoloLeavesTheOthersOnlyTheirBuses) {
  Set(1, kSlotOscOn, 1);
  Set(1, kSlotOctave, 1);
  Set(1, kSlotSolo, 1);
  host.Note(57, 100);
  const Sound sound = host.Render(48000);
  EXPECT_NEAR(sound.Frequency(0, 24000), 440, 0.5);
  EXPECT_NEAR(sound.Frequency(4, 24000), 220, 0.5);
  EXPECT_NEAR(sound.Frequency(6, 24000), 440, 0.5);
}

// ---- Oscillators that feed others

TEST_F(ZarvineTest, AModulatorIsHeardOnlyInWhatItModulates) {
  const auto play = [](bool modulates, bool throughPedals) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const auto set = [&](int param, double value) {
      synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
    };
    set(ParamIndex::Block(1, kSlotOscOn), 1);
    set(ParamIndex::Block(0, kSlotSendTo), 2);
    set(ParamIndex::Block(0, kSlotDfm), modulates);
    if (throughPedals) {
      set(ParamIndex::RoutingMatrixParam(kPedalDistortion, 0), 1);
      set(2219, 100);  // "Dist Drive"
      set(2224, 100);  // "Dist Mix"
    }
    host.Note(69, 100);
    return host.Render(24000);
  };
  const Sound apart = play(false, false), plain = play(true, false), driven = play(true, true);
  EXPECT_GT(apart.Peak(4), 0.1);
  EXPECT_EQ(plain.Peak(4), 0);
  EXPECT_EQ(driven.Peak(4), 0);
  EXPECT_GT(plain.Peak(0, 12000), 0.1);
  const auto difference = [](const Sound& a, const Sound& b) {
    Sound d = a;
    for (size_t i = 0; i < d.channels[6].size(); ++i) d.channels[6][i] -= b.channels[6][i];
    return d.Rms(6, 12000);
  };
  EXPECT_GT(difference(apart, plain), 0.01);
  EXPECT_GT(difference(plain, driven), 0.01);
  EXPECT_GT(difference(apart, driven), 0.01);
}

// ---- Macros and their links

TEST_F(ZarvineTest, AMacroShowsWhatAnLfoAddsToIt) {
  // A square that starts high: the LFO stays at 0.8 for the first half of its cycle.
  Set(2, LfoSlot(1, kLfoWave), 4);
  Set(2, LfoSlot(1, kLfoRate), 0.1);
  Set(2, LfoSlot(1, kLfoGain), 80);
  OwnedLink& link = synth.links.owned.macros[kOwnLfo + 1][3];
  link.depth = 0.5;
  link.owner = 2;
  synth.RefreshLfoSourceLinks(1);
  Set(kParamMacro + 3, 0.9);
  host.Render(4800);
  EXPECT_DOUBLE_EQ(synth.GetModulatedMacroValue(3), 1);
  Set(kParamMacro + 3, 0.1);
  host.Render(4800);
  EXPECT_NEAR(synth.GetModulatedMacroValue(3), 0.5, 1e-6);

  link.depth = 0;
  synth.RemoveLfoMacroLink(1, 3);
  host.Render(4800);
  EXPECT_EQ(link.owner, -1);
  EXPECT_NEAR(synth.GetModulatedMacroValue(3), 0.1, 1e-9);
  EXPECT_EQ(synth.engines[2].GetLfoOutput(1), 0);
}

TEST_F(ZarvineTest, AMacroMovesAPedal) {
  Set(ParamIndex::RoutingMatrixParam(kPedalEq, 0), 1);
  Set(2218, 100);                                                           // "EQ Mix"
  synth.links.shared.depth[kSharedMacro][2216 - kFirstGlobalParam] = -0.5;  // "EQ Mid"
  synth.MarkGlobalLinksChanged();
  const double before = SteadyLevel(84);
  Set(kParamMacro, 1);
  host.Render(12000);
  const double after = host.Render(12000).Rms(0);
  EXPECT_LT(after, before * 0.5);
}

TEST_F(ZarvineTest, MacrosArriveWhileThePedalsAreOff) {
  synth.pedals.SetBypassed(true);
  host.Note(60, 100);
  host.Render(256, 64);
  Set(kParamMacro + 7, 0.75);
  host.Render(24000, 64);
  for (const ZarvineDSP& engine : synth.engines) EXPECT_EQ(engine.modulation.macro[7], 0.75);
}

// ---- Around the sound

TEST_F(ZarvineTest, TellsHostsItsBusesAndMainParameters) {
  std::string name = "unchanged";
  EXPECT_TRUE(synth.GetBusName(true, 1, 2, name));
  EXPECT_EQ(name, "Sidechain");
  EXPECT_TRUE(synth.GetBusName(false, 1, 10, name));
  EXPECT_EQ(name, "Sidechain Fallback");
  EXPECT_TRUE(synth.GetBusName(false, 9, 10, name));
  EXPECT_EQ(name, "OSC 8");
  EXPECT_FALSE(synth.GetBusName(false, 10, 10, name));
  EXPECT_EQ(name, "OSC 8");

  std::vector<int> params;
  synth.OnHostRequestingImportantParameters(5, params);
  EXPECT_EQ(params, (std::vector{2200, 2201, 2202, 2203, 2204}));
  params.clear();
  synth.OnHostRequestingImportantParameters(20, params);
  EXPECT_EQ(params.size(), 14u);
  EXPECT_EQ(params.back(), 2256);
}

TEST(Zarvine, TwoInstancesLiveSideBySide) {
  TestHost one, two;
  one.Make<Zarvine>();
  two.Make<Zarvine>();
  one.Note(60, 100);
  EXPECT_GT(one.Render(4800).Peak(), 0.1);
  one.Unload();
  EXPECT_EQ(two.Render(4800).Peak(), 0);
  two.Note(60, 100);
  EXPECT_GT(two.Render(4800).Peak(), 0.1);
}

}  // namespace
}  // namespace zarvine
