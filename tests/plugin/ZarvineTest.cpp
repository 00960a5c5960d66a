#include "plugin/Zarvine.h"

#include <gtest/gtest.h>

#include <cmath>
#include <set>
#include <thread>

#include "dsp/BlendModes.h"
#include "engine/ZarvineDSP.h"
#include "engine/fx/PedalBoard.h"
#include "plugin/Capture.h"
#include "plugin/GlobalLinks.h"
#include "plugin/ModLinks.h"
#include "plugin/Settings.h"
#include "support/TestHost.h"

namespace zarvine {
namespace {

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

TEST_F(ZarvineTest, MakesItsVoicesInAPauseBeforeAChordNeedsThem) {
  Set(kParamPolyphony, 20);
  host.Render(12 * 256);
  EXPECT_EQ(synth.engines[0].allocator.VoiceCount(), 20);
  EXPECT_EQ(synth.engines[1].allocator.VoiceCount(), 8) << "it is off";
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

// The first note of an arpeggio begins anywhere in a buffer.
TEST_F(ZarvineTest, AnOscillatorSharesPedalsFromItsFirstSoundOn) {
  const auto play = [](int buffer) {
    TestHost host(iplug::Deliverable::Vst3, 48000, buffer);
    auto& synth = host.Make<Zarvine>();
    for (int o : {0, 1}) {
      host.Automate(ParamIndex::Block(o, kSlotOscOn), 1);
      host.Automate(ParamIndex::Block(o, kSlotRetrigger), 1);
      host.Automate(ParamIndex::RoutingMatrixParam(kPedalDelay, o), 1);
    }
    host.Automate(ParamIndex::Block(0, kSlotArpOn), 1);
    host.Automate(kParamDelayMix, 0.5);
    host.Note(60, 100, 9600);
    Sound sound = host.Render(14400);
    EXPECT_TRUE(synth.engines[0].AreVoicesActive());
    return sound;
  };
  const Sound small = play(64), usual = play(256);
  for (size_t i = 0; i < 14400; ++i) {
    ASSERT_NEAR(small.channels[6][i], usual.channels[6][i], 1e-6) << i;
  }
}

TEST_F(ZarvineTest, WhileTheEnginesAreBusyBlocksAreSilentAndTimeStands) {
  host.Note(69, 100);
  host.Render(4864);  // whole blocks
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

// On "Main Input" as well as on "Sidechain".
TEST_F(ZarvineTest, TheInputModulatesOscillatorsThatListenToIt) {
  host.Note(69, 100);
  const double alone = host.Render(12000).Rms(0, 6000);
  Set(0, kSlotSidechainAm, 1);
  for (const size_t bus : {0, 2}) {
    Sound input;
    input.channels.assign(4, std::vector<double>(48000));
    for (size_t side : {0, 1}) std::fill_n(input.channels[bus + side].begin(), 48000, 0.5);
    host.Input(input);
    const double louder = host.Render(12000).Rms(0, 6000);
    EXPECT_NEAR(louder / alone, 1.5, 0.01) << bus;
    EXPECT_FLOAT_EQ(synth.capture.levels[kTrackMeter], 0.5f) << bus;
  }
}

TEST_F(ZarvineTest, ReadsInputsThatShareTheirMemoryWithOutputs) {
  std::vector<std::vector<double>> buffers(20, std::vector<double>(256, 0.25));
  double* channels[20];
  for (size_t c = 0; c < 20; ++c) channels[c] = buffers[c].data();
  synth.HostBlock(channels, channels, 256, nullptr, 0, nullptr);
  EXPECT_FLOAT_EQ(synth.capture.levels[kTrackMeter], 0.5f);  // of both buses
  EXPECT_EQ(buffers[0][100], 0);
}

TEST_F(ZarvineTest, FollowsTheHostsTempoAndPlace) {
  host.time.emplace();
  host.time->tempo = 90;
  host.Render(256);
  const double free = synth.engines[0].beatPosition;
  host.Render(256);
  EXPECT_NEAR(synth.engines[0].beatPosition - free, 256 / 48000.0 * 1.5, 1e-9);
  host.time->playing = true;
  host.time->beatPosition = 17.25;
  host.Render(256);
  EXPECT_EQ(synth.engines[7].beatPosition, 17.25);
  EXPECT_EQ(synth.engines[7].tempo, 90);
  const double place = host.time->beatPosition;
  host.Note(60, 100, 100);  // cuts the block in two
  host.Render(256);
  EXPECT_NEAR(synth.engines[7].beatPosition - place, 100 / 48000.0 * 1.5, 1e-9);
  host.time->tempo = 0;
  host.Render(256);
  EXPECT_EQ(synth.engines[7].tempo, 120);
}

TEST_F(ZarvineTest, PedalsOfAnOscillatorThatIsOffRingOutAndRest) {
  Set(ParamIndex::RoutingMatrixParam(kPedalDelay, 0), 1);
  Set(kParamDelayMix, 50);
  host.Note(69, 100);
  host.Render(4800);
  Set(0, kSlotOscOn, 0);
  const Sound echoes = host.Render(48000);
  EXPECT_GT(echoes.Peak(0, 21600, 28800), 0.01);
  for (int second = 0; second < 60; ++second) host.Render(48000, 1024);
  EXPECT_EQ(host.Render(4800).Peak(4), 0);
}

// ---- Oscillators that feed others

TEST_F(ZarvineTest, ACarrierReturnsToItsOwnSoundWithoutAStep) {
  for (int o : {0, 1}) {
    Set(o, kSlotOscOn, 1);
    Set(o, kSlotRetrigger, 1);
    Set(o, kSlotRelease, o == 0 ? 2000 : 50);
  }
  Set(1, kSlotSendTo, 1);
  Set(1, kSlotBlend, kBlendMultiply);
  host.Note(33, 100, 0, 24000);
  const Sound sound = host.Render(48000);
  EXPECT_GT(sound.Peak(0, 40000), 0.05);
  EXPECT_LT(sound.SteepestStep(0, 24000), 0.01);
}

// Its own sound goes as soon as it modulates another.
TEST_F(ZarvineTest, AnOscillatorThatBecomesAModulatorFadesFromItsOutputs) {
  Set(1, kSlotOscOn, 1);
  Set(1, kSlotVolume, 0);
  Set(0, kSlotSendTo, 2);
  host.Note(33, 100);
  host.Render(24000);
  Sound sound = host.Render(256);
  for (int i = 0; i < 10; ++i) {  // at different places of the wave
    Set(0, kSlotDfm, i % 2 == 0);
    sound.Append(host.Render(5000 + 70 * i));
  }
  for (int channel : {0, 4}) EXPECT_LT(sound.SteepestStep(channel), 0.02) << channel;
}

TEST_F(ZarvineTest, SoloFadesTheOthersWithoutAClick) {
  Set(1, kSlotOscOn, 1);
  Set(1, kSlotVolume, 0);
  host.Note(33, 100);
  Sound sound = host.Render(24000);
  for (int i = 0; i < 10; ++i) {  // at different places of the wave
    Set(1, kSlotSolo, i % 2 == 0);
    sound.Append(host.Render(5000 + 70 * i));
  }
  EXPECT_LT(sound.SharpestBend(0, 24000 - 2), 4e-4);
}

TEST_F(ZarvineTest, SoloPressedInAPauseHoldsFromTheNextNoteOn) {
  synth.settings.enableDCBlocker = false;
  Set(1, kSlotOscOn, 1);
  Set(1, kSlotOctave, 1);
  host.Note(60, 100, 0, 4800);
  host.Render(96000);
  for (bool solo : {true, false}) {
    Set(1, kSlotSolo, solo);
    host.Render(4800);
    host.Note(60, 100, 0, 4800);
    const Sound sound = host.Render(96000);
    ASSERT_GT(sound.Peak(4, 0, 2400), 0.1);
    for (size_t i = 0; i < 2400; ++i) {
      const double others = solo ? 0 : sound.channels[4][i];
      ASSERT_NEAR(sound.channels[0][i], others + sound.channels[6][i], 1e-6) << solo << ' ' << i;
    }
  }
}

// Oscillator 1 feeds oscillator 2 in one way or in none.
class Modulators : public testing::TestWithParam<int> {
 protected:
  static Sound Play(int kind, double driven, bool throughPedals) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const auto set = [&](int param, double value) {
      synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
    };
    set(ParamIndex::Block(1, kSlotOscOn), 1);
    set(ParamIndex::Block(1, kSlotOctave), 1);
    set(ParamIndex::Block(0, kSlotSendTo), 2);
    if (kind >= 0) set(ParamIndex::Block(0, kind), 1);
    if (throughPedals) {
      set(ParamIndex::RoutingMatrixParam(kPedalDistortion, 0), 1);
      set(2219, 100);     // "Dist Drive"
      set(2224, driven);  // "Dist Mix"
    }
    host.Note(69, 100);
    return host.Render(24000);
  }
  static double Difference(Sound a, const Sound& b) {
    for (size_t i = 0; i < a.channels[6].size(); ++i) a.channels[6][i] -= b.channels[6][i];
    return a.Rms(6, 12000);
  }
};

TEST_P(Modulators, AreHeardOnlyInWhatTheyModulate) {
  const Sound apart = Play(-1, 0, false), fed = Play(GetParam(), 0, false);
  EXPECT_GT(apart.Peak(4), 0.1);
  EXPECT_EQ(fed.Peak(4), 0);
  EXPECT_GT(fed.Peak(0, 12000), 0.05);
  EXPECT_GT(Difference(apart, fed), 0.01);

  const Sound clean = Play(GetParam(), 0, true), driven = Play(GetParam(), 100, true);
  EXPECT_EQ(driven.Peak(4), 0);
  // Apart from the first moments, after which a modulated frequency stays out of phase.
  EXPECT_LT(Difference(fed, clean), 0.03) << "a pedal that does nothing changes nothing";
  EXPECT_GT(Difference(fed, driven), 0.01);
}

INSTANTIATE_TEST_SUITE_P(Kinds, Modulators,
                         testing::Values(kSlotDfm, kSlotAfm, kSlotAm, kSlotBlend));

// The modulator's old note rings out while the carrier plays on.
TEST_F(ZarvineTest, ALegatoCarrierIsModulatedByTheNoteThatItPlays) {
  Set(1, kSlotOscOn, 1);
  Set(1, kSlotRelease, 3000);
  Set(1, kSlotSendTo, 1);
  Set(1, kSlotDfm, 1);
  Set(0, kSlotLegato, 1);
  host.Note(60, 100, 0, 9600);
  host.Note(64, 100, 4800);
  const Sound sound = host.Render(96000);
  const double second = 2 * 440 * std::exp2(-5 / 12.0);  // harmonic of key 64
  const double at = sound.LevelAt(second, 0, 12000, 24000);
  EXPECT_GT(at, 0.1);
  EXPECT_NEAR(at, sound.LevelAt(second, 0, 84000), 0.01);
}

TEST_F(ZarvineTest, ALegatoCarrierIsStillModulatedAfterATrill) {
  Set(1, kSlotOscOn, 1);
  Set(1, kSlotSendTo, 1);
  Set(1, kSlotDfm, 1);
  Set(0, kSlotLegato, 1);
  host.Note(60, 100, 0, 9600);
  host.Note(64, 100, 4800);
  host.Note(65, 100, 24000, 4800);  // and back to the one before
  const Sound sound = host.Render(96000);
  EXPECT_GT(sound.LevelAt(2 * 440 * std::exp2(-5 / 12.0), 0, 84000), 0.1);
}

// ---- Pedals

TEST(Pedals, ComeAndGoBesideATone) {
  const auto play = [](bool edits) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    synth.HostSetParameter(ParamIndex::RoutingMatrixParam(kPedalEq, 0), 1);
    synth.HostSetParameter(2218, 1);    // "EQ Mix"
    synth.HostSetParameter(2216, 0.7);  // "EQ Mid"
    for (FxNodeId node = 1; node < 10; ++node) {
      synth.HostSetParameter(ParamIndex::RoutingMatrixParam(node, 0), 1);
    }
    host.Note(69, 100);
    Sound sound = host.Render(4800);
    for (int i = 0; i < 100; ++i) {
      FxChainStages stages = {{kPedalEq}};
      for (FxNodeId node = 1; node < 10; ++node) {
        if ((i * 7 + node * 5) % 3 == 0) continue;
        stages.insert(stages.begin() + (i + node) % int(stages.size() + 1), {node});
      }
      if (edits) synth.ArrangePedals(stages);
      const Sound more = host.Render(256);
      sound.channels[0].insert(sound.channels[0].end(), more.channels[0].begin(),
                               more.channels[0].end());
    }
    EXPECT_EQ(host.BlockWork().allocations + host.BlockWork().frees, 0);
    return sound.channels[0];
  };
  const std::vector<double> still = play(false), edited = play(true);
  double difference = 0;
  for (size_t i = 0; i < still.size(); ++i) {
    difference = std::max(difference, std::abs(still[i] - edited[i]));
  }
  EXPECT_LT(difference, 1e-9);
}

// A distortion into a resonance makes much of the smallest step.
TEST(Pedals, ThatReturnUnderANoteDontRing) {
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  const auto set = [&](int param, double value) {
    synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
  };
  synth.ArrangePedals({{kPedalDistortion}, {kPedalFilter}});
  for (FxNodeId node : {kPedalDistortion, kPedalFilter})
    set(ParamIndex::RoutingMatrixParam(node, 0), 1);
  for (auto [param, value] : {std::pair(2219, 90),
                              {2224, 100},
                              {2248, 8000},
                              {2249, 89},
                              {2250, 1},
                              {2251, 2},
                              {2252, 100}})
    set(param, value);
  host.Note(33, 100);
  host.Render(24000);
  const double steady = host.Render(24000).Peak(4);
  for (int i = 0; i < 5; ++i) {
    synth.pedals.SetBypassed(true);
    host.Render(9600 + 256 * i);
    synth.pedals.SetBypassed(false);
    host.Render(240);  // in which the dry sound fades
    EXPECT_LT(host.Render(4800).Peak(4), 1.5 * steady) << i;
  }
}

// An LFO moves a pedal's parameter as smoothly in a long block as in short ones.
TEST_F(ZarvineTest, LongBlocksMovePedalsInShortSteps) {
  synth.settings.enableDCBlocker = false;
  synth.ArrangePedals({{kPedalBitcrusher}});
  Set(ParamIndex::RoutingMatrixParam(kPedalBitcrusher, 0), 1);
  Set(2226, 20);   // "Bit Redux": frames for which a sample is held
  Set(2229, 100);  // "Bit Mix"
  Set(1, LfoSlot(0, kLfoWave), 2);
  Set(1, LfoSlot(0, kLfoGain), 100);
  Set(1, LfoSlot(0, kLfoRate), 48000 / 4096.0);
  OwnedLink& link = synth.links.owned.params[kOwnLfo][2226 - kFirstGlobalParam];
  link.depth = 0.15;
  link.owner = 1;
  synth.RefreshLfoSourceLinks(0);
  host.Note(69, 100);
  host.Render(8 * 4096, 4096);
  const std::vector<double> sound = host.Render(4096, 4096).channels[0];
  const auto samplesTaken = [&](int from, int to) {
    int count = 0;
    for (int i = from + 1; i < to; ++i) count += sound[size_t(i)] != sound[size_t(i - 1)];
    return count;
  };
  std::set<int> rates;
  for (int at = 0; at < 4096; at += 256) rates.insert(samplesTaken(at, at + 256));
  EXPECT_GE(rates.size(), 11u);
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

TEST_F(ZarvineTest, AVolumeTurnsSmoothlyUnderATremolo) {
  SetLinkDepth(synth, OwnSourceId(0, kOwnLfo), kSlotVolume, 0.2);
  host.Note(33, 100);
  Sound sound = host.Render(24000);
  for (int percent = 20; percent < 60; percent += 5) {
    Set(0, kSlotVolume, percent);
    sound.Append(host.Render(970));
  }
  EXPECT_LT(sound.SteepestStep(0, 24000 - 1), 0.01);  // the wave itself moves by 0.004
}

// By way of a macro as well.
TEST_F(ZarvineTest, AnLfoStepsAnArpeggiatorAtItsFrame) {
  Set(LfoSlot(0, kLfoWave), kLfoSquare);
  Set(LfoSlot(0, kLfoRate), 9);
  Set(LfoSlot(0, kLfoGain), 100);
  Set(kSlotArpOn, 1);
  OwnedLink& link = synth.links.owned.macros[kOwnLfo][5];
  link.depth = 1;
  link.owner = 0;
  synth.links.shared.depth[kSharedMacro + 5][ParamIndex::PerOscStepTrigger(0) - kFirstGlobalParam] =
      1;
  synth.RefreshLfoSourceLinks(0);
  host.Note(60, 100);
  host.Render(4096);
  int steps = 0;
  for (int block = 0; block < 192; ++block) {
    host.Render(256);
    const auto pulses = synth.engines[0].arpeggiator.StepOutput();
    const double* lfo = synth.engines[0].lanes.lfo[0];
    for (size_t t = 1; t < 256; ++t) {
      if (pulses[t] <= pulses[t - 1]) continue;
      ++steps;
      EXPECT_LT(lfo[t - 1], 0.1) << t;
      EXPECT_GT(lfo[t], 0.1) << t;
    }
  }
  EXPECT_GE(steps, 8);
}

// Renders of one song are alike, whatever was played before: here an arpeggio that the player's
// notes modulate, an LFO, a crusher's dice, the level of another oscillator, and a second arpeggio
// that hears the first and the player's notes.
TEST_F(ZarvineTest, SoundsTheSameAfterEachReset) {
  Set(kSlotArpOn, 1);
  Set(kSlotArpType, kArpDown);
  Set(kSlotFxOn, 1);
  Set(kSlotCrushMix, 50);
  Set(kSlotRateReduction, 20);
  Set(kSlotJitter, 50);
  Set(kSlotLfoStartPhase, 270);
  SetLinkDepth(synth, kSourceLfo, kSlotPulseWidth, 0.3);
  SetLinkDepth(synth, kSourceOscillator + 1, kSlotDecay, -0.5);
  Set(1, kSlotOscOn, 1);
  Set(1, kSlotDfm, 1);
  Set(1, kSlotSendTo, 1);
  Set(2, kSlotOscOn, 1);
  Set(2, kSlotArpOn, 1);
  SetLinkDepth(synth, kSourceOscillator, ParamIndex::Block(2, kSlotPan), 0.3);
  SetLinkDepth(synth, kSourceOscillator + 1, ParamIndex::Block(2, kSlotFine), 0.3);
  Sound played[2];
  for (Sound& sound : played) {
    synth.OnReset();
    host.time = {.beatPosition = 0, .playing = true};
    for (int key : {50, 57}) host.Note(key, 100, 100, 20000);
    sound = host.Render(30000);
  }
  EXPECT_EQ(played[0].channels, played[1].channels);
}

TEST_F(ZarvineTest, LfosRunEvenlyWhileTheSongStandsAndBlocksVary) {
  Set(LfoSlot(0, kLfoWave), kLfoTriangle);
  Set(LfoSlot(0, kLfoRate), 5);
  Set(LfoSlot(0, kLfoGain), 100);
  synth.engines[0].modulation.depths.own[kOwnLfo][kSlotCutoff] = 0.1;
  synth.engines[0].UpdateLfoActive(0);
  host.Render(256);
  double last = synth.engines[0].lanes.lfo[0][255];
  for (int i = 0; i < 100; ++i) {
    const int frames = i % 2 ? 32 : 1024;
    host.Render(frames, frames);
    const double* lane = synth.engines[0].lanes.lfo[0];
    ASSERT_NEAR(lane[0], last, 4 * 5 / 48000.0 + 1e-4) << i;
    last = lane[frames - 1];
  }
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
