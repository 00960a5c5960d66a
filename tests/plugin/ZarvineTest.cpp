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
#include "plugin/arrangement/ProjectSnapshot.h"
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

TEST_F(ZarvineTest, TheInputModulatesOscillatorsThatListenToIt) {
  Sound input;
  input.channels.assign(4, std::vector<double>(48000, 0.5));
  host.Input(input);
  host.Note(69, 100);
  const double alone = host.Render(12000).Rms(0, 6000);
  Set(0, kSlotSidechainAm, 1);
  const double louder = host.Render(12000).Rms(0, 6000);
  EXPECT_NEAR(louder / alone, 1.5, 0.01);
  EXPECT_FLOAT_EQ(synth.capture.levels[kTrackMeter], 0.5f);
}

TEST_F(ZarvineTest, ReadsInputsThatShareTheirMemoryWithOutputs) {
  std::vector<std::vector<double>> buffers(20, std::vector<double>(256, 0.25));
  double* channels[20];
  for (size_t c = 0; c < 20; ++c) channels[c] = buffers[c].data();
  synth.HostBlock(channels, channels, 256, nullptr, 0, nullptr);
  EXPECT_FLOAT_EQ(synth.capture.levels[kTrackMeter], 0.25f);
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
  double largest = 0;
  for (size_t i = 24001; i < 48000; ++i) {
    largest = std::max(largest, std::abs(sound.channels[0][i] - sound.channels[0][i - 1]));
  }
  EXPECT_GT(sound.Peak(0, 40000), 0.05);
  EXPECT_LT(largest, 0.01);
}

// Its own sound goes as soon as it modulates another.
TEST_F(ZarvineTest, AnOscillatorThatBecomesAModulatorFadesFromTheMaster) {
  Set(1, kSlotOscOn, 1);
  Set(1, kSlotVolume, 0);
  Set(0, kSlotSendTo, 2);
  host.Note(33, 100);
  host.Render(24000);
  double largest = 0, last = host.Render(256).channels[0].back();
  for (int i = 0; i < 10; ++i) {  // at different places of the wave
    Set(0, kSlotDfm, i % 2 == 0);
    const Sound sound = host.Render(5000 + 70 * i);
    for (double x : sound.channels[0]) {
      largest = std::max(largest, std::abs(x - last));
      last = x;
    }
  }
  EXPECT_LT(largest, 0.02);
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
    EXPECT_LT(host.Render(4800).Peak(4), 1.5 * steady) << i;
  }
}

// Arpeggiator, chorus, reverb, macros and the master's cutoff all have clocks of their own.
TEST(Buffers, OfAnySizeSoundTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const auto set = [&](int param, double value) {
      synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
    };
    set(ParamIndex::Block(0, kSlotWaveform), kWaveSawUp);
    set(ParamIndex::Block(0, kSlotFilterType), 1);
    set(ParamIndex::Block(0, kSlotCutoff), 900);
    set(ParamIndex::Block(0, kSlotArpOn), 1);
    set(ParamIndex::Block(0, kSlotArpRate), 8);
    set(ParamIndex::Block(0, kSlotStepJoint + 1), 1);
    set(ParamIndex::Block(0, kSlotStepPitch + 2), 7);
    for (FxNodeId node : {kPedalChorus, kPedalReverb})
      set(ParamIndex::RoutingMatrixParam(node, 0), 1);
    set(2247, 50);  // "Chorus Mix"
    set(kParamReverbMix, 40);
    SetLinkDepth(synth, kSourceMacro, kSlotPhase, 0.5);
    host.Render(256);  // takes the link over
    host.Automate(kParamMasterCutoff, 0.7, 4096);
    host.Automate(kParamMacro, 0.8, 3 * 4096);
    for (int i = 0; i < 4; ++i) host.Note(48 + 5 * i, 100, 1000 + 7000 * i, 9000);
    return host.Render(10 * 4096, size).channels[0];
  };
  const std::vector<double> small = play(32), large = play(4096);
  for (size_t i = 0; i < small.size(); ++i) ASSERT_NEAR(small[i], large[i], 1e-5) << i;
}

// What steps of an arpeggiator move changes at their frames.
TEST(Buffers, OfAnySizeModulateByStepsTheSame) {
  const auto play = [](int size) {
    TestHost host;
    ZarvineDSP& engine = host.Make<Zarvine>().engines[0];
    engine.SetParam(kSlotFilterType, 1);
    engine.SetParam(kSlotArpOn, 1);
    engine.SetParam(kSlotArpRate, 8);
    engine.arpeggiator.settings.stepVelocity[1] = 0.4;
    engine.modulation.depths.own[kOwnArpVelocity][kSlotCutoff] = -0.6;
    engine.modulation.routesDirty = true;
    host.Note(60, 100, 1000);
    return host.Render(5 * 4096, size).channels[0];
  };
  const std::vector<double> small = play(32), large = play(4096);
  for (size_t i = 0; i < small.size(); ++i) ASSERT_NEAR(small[i], large[i], 1e-6) << i;
}

// Curves move the cutoff and a macro at frames of the song; each note takes the LFO up where it is.
// Bends begin at their own frames.
TEST(Buffers, OfAnySizePlayASongTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const auto set = [&](int slot, double value) {
      synth.HostSetParameter(slot, synth.GetParam(slot)->Normalize(value));
    };
    set(kSlotWaveform, kWaveSawUp);
    set(kSlotFilterType, 1);
    set(LfoSlot(0, kLfoRate), 3);
    set(LfoSlot(0, kLfoGain), 100);
    set(LfoSlot(0, kLfoRetrigger), kLfoRetrigPRate);
    synth.engines[0].modulation.depths.own[kOwnLfo][kSlotVolume] = 0.3;
    synth.engines[0].UpdateLfoActive(0);
    ProjectSnapshot song;
    song.length = 4;
    AutomationLane lane;
    lane.target = kSlotCutoff;
    lane.points = {{.beat = 0, .value = 0.2f}, {.beat = 2, .value = 0.9f}};
    song.tracks[0].lanes = {lane};
    lane.target = kParamMacro;
    song.tracks[kGlobalTrack].lanes = {lane};
    synth.engines[0].modulation.depths.shared[kSharedMacro][kSlotCutoff] = 0.2;
    synth.SubmitProject(song, 0);
    synth.SetSequencerPlaying(true, 0);
    for (int i = 0; i < 4; ++i) host.Note(48 + 5 * i, 100, 1000 + 7000 * i, 9000);
    for (int bend : {80, 127, 30}) host.Midi({0, 0xE0, 0, uint8_t(bend)}, 130 * bend);
    return host.Render(10 * 4096, size).channels[0];
  };
  const std::vector<double> small = play(32), large = play(4096);
  for (size_t i = 0; i < small.size(); ++i) ASSERT_NEAR(small[i], large[i], 1e-5) << i;
}

// The player holds keys that the arrangement plays, too, and chords glide into one another.
TEST(Buffers, OfAnySizePlayKeysInOneOrder) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const auto set = [&](int slot, double value) {
      synth.HostSetParameter(slot, synth.GetParam(slot)->Normalize(value));
    };
    set(kSlotRetrigger, 1);
    set(kSlotSmartGlide, 1);
    set(kSlotAlwaysGlide, 1);
    set(kSlotGlissando, 0.2);
    ProjectSnapshot song;
    song.length = 4;
    song.tracks[0].items.resize(1);
    song.tracks[0].items[0].length = 4;
    for (int i = 0; i < 6; ++i)
      song.tracks[0].items[0].notes.push_back(
          {.start = 0.13f * i, .length = 0.2f, .pitch = 60 + i});
    synth.SubmitProject(song, 0);
    synth.SetSequencerPlaying(true, 0);
    for (int i = 0; i < 6; ++i) host.Note(65 - i, 100, 1000 + 2100 * i, 3000);
    return host.Render(5 * 4096, size).channels[0];
  };
  const std::vector<double> small = play(32), large = play(4096);
  for (size_t i = 0; i < small.size(); ++i) ASSERT_NEAR(small[i], large[i], 1e-5) << i;
}

// MPE bends a note of its own, which glides meanwhile, and a crusher counts from the note on.
TEST(Buffers, OfAnySizeBendAndCrushTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    synth.HostSetParameter(kSlotWaveform, synth.GetParam(kSlotWaveform)->Normalize(kWaveSawUp));
    synth.ArrangePedals({{kPedalBitcrusher}});
    synth.HostSetParameter(ParamIndex::RoutingMatrixParam(kPedalBitcrusher, 0), 1);
    synth.HostSetParameter(2226, 0.2);  // "Bit Redux"
    synth.HostSetParameter(2229, 0.5);  // "Bit Mix"
    synth.HostSetParameter(kSlotGlissando, 0.3);
    SetLinkDepth(synth, kSourcePitchBend, kSlotPhase, 0.5);
    host.Render(256);  // takes the link over
    host.Midi(IMidiMsg::Make(IMidiMsg::kNoteOn, 2, 50, 100), 500);
    host.Midi(IMidiMsg::Make(IMidiMsg::kNoteOn, 3, 60, 100), 1000);
    for (int t = 3000; t < 9000; t += 700) {
      host.Midi(IMidiMsg::Make(IMidiMsg::kPitchBend, 3, 0, 64 + t / 700), t);
      host.Midi(IMidiMsg::Make(IMidiMsg::kController, 3, 74, t / 100), t + 300);
    }
    return host.Render(3 * 4096, size).channels[0];
  };
  const std::vector<double> small = play(32), large = play(4096);
  for (size_t i = 0; i < small.size(); ++i) ASSERT_NEAR(small[i], large[i], 1e-5) << i;
}

// Links take their values at frames of the song, also to what isn't followed from frame to frame.
TEST(Buffers, OfAnySizeFollowLinksTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const auto set = [&](int param, double value) {
      synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
    };
    set(kSlotRetrigger, 1);
    set(kSlotFilterType, 1);
    set(kSlotCutoff, 2000);
    set(kSlotResonance, 30);
    set(kParamMacro, 60);
    const int lfo = kSourceLfo, macro = kSourceMacro;
    SetLinkDepth(synth, lfo, kSlotRelease, 0.1);
    SetLinkDepth(synth, lfo, kSlotResonance, 0.3);
    SetLinkDepth(synth, lfo, LfoSlot(1, kLfoRate), 0.2);
    SetLinkDepth(synth, lfo + 1, kSlotPan, 0.5);
    SetLinkDepth(synth, macro, kSlotPulseWidth, 0.4);
    SetLinkDepth(synth, kSourceModWheel, kSlotCutoff, 0.2);
    set(ParamIndex::RoutingMatrixParam(kPedalChorus, 0), 1);
    SetLinkDepth(synth, lfo, 2247, 0.3);  // "Chorus Mix"
    for (int slot : {kSlotOscOn, kSlotRetrigger, kSlotSendTo}) set(ParamIndex::Block(1, slot), 1);
    set(ParamIndex::Block(1, kSlotBlend), 4);
    SetLinkDepth(synth, lfo + 1, ParamIndex::Block(1, kSlotBlend), 0.05);
    host.Render(256);  // takes the links over
    for (int i = 0; i < 4; ++i) host.Note(48 + 9 * i, 100, 1000 + 5000 * i, 4000);
    for (int wheel : {40, 90, 127}) host.Midi({0, 0xB0, 1, uint8_t(wheel)}, 110 * wheel);
    return host.Render(7 * 4096, size).channels[0];
  };
  const std::vector<double> small = play(32), large = play(4096);
  for (size_t i = 0; i < small.size(); ++i) ASSERT_NEAR(small[i], large[i], 1e-5) << i;
}

// Each step restarts the LFO that triggers the steps; another arpeggiator follows them.
TEST(Buffers, OfAnySizeTriggerStepsTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const auto set = [&](int slot, double value) {
      synth.HostSetParameter(slot, synth.GetParam(slot)->Normalize(value));
    };
    set(ParamIndex::Block(1, kSlotOscOn), 1);
    for (int o : {0, 1}) {
      set(ParamIndex::Block(o, kSlotRetrigger), 1);
      set(ParamIndex::Block(o, kSlotArpOn), 1);
      set(ParamIndex::Block(o, kSlotStepPitch + 1), 7);
    }
    set(LfoSlot(0, kLfoRate), 9);
    set(LfoSlot(0, kLfoRetrigger), kLfoRetrig);
    set(LfoSlot(0, kLfoWave), kLfoSawDown);
    SetLinkDepth(synth, kSourceLfo, ParamIndex::PerOscStepTrigger(0), -0.9);
    SetLinkDepth(synth, kSourceArpStep, ParamIndex::PerOscStepTrigger(1), 0.9);
    host.Render(256);  // takes the links over
    host.Note(60, 100, 1000);
    return host.Render(5 * 4096, size).channels[0];
  };
  const std::vector<double> small = play(32), large = play(4096);
  for (size_t i = 0; i < small.size(); ++i) ASSERT_NEAR(small[i], large[i], 1e-5) << i;
}

// A wheel moves the volume by a hair and comes to rest anywhere in a buffer.
TEST(Buffers, OfAnySizeComeToRestTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    synth.HostSetParameter(kSlotRetrigger, 1);
    SetLinkDepth(synth, kSourceModWheel, kSlotVolume, 0.1);
    host.Render(256);  // takes the link over
    host.Note(72, 100, 1000);
    for (int i = 1; i < 8; ++i) host.Midi({0, 0xB0, 1, uint8_t(i % 2)}, 2000 + 401 * i);
    return host.Render(2 * 4096, size).channels[0];
  };
  const std::vector<double> small = play(32), large = play(4096);
  for (size_t i = 0; i < small.size(); ++i) ASSERT_NEAR(small[i], large[i], 1e-5) << i;
}

// The vocoder's bands follow each key from its own frame on.
TEST(Buffers, OfAnySizeSpeakTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    for (int slot : {kSlotRetrigger, kSlotVocoder, kSlotVocTrack}) synth.HostSetParameter(slot, 1);
    synth.HostSetParameter(kSlotWaveform, synth.GetParam(kSlotWaveform)->Normalize(kWaveSawUp));
    Sound voice;
    voice.channels.assign(2, std::vector<double>(3 * 4096));
    for (size_t i = 0; i < voice.channels[0].size(); ++i) {
      voice.channels[0][i] = voice.channels[1][i] = std::sin(double(i) * 0.04) * 0.5;
    }
    host.Input(voice);
    host.Note(48, 100, 1000, 4000);
    host.Note(60, 100, 5000, 4000);
    return host.Render(3 * 4096, size).channels[0];
  };
  const std::vector<double> small = play(32), large = play(4096);
  for (size_t i = 0; i < small.size(); ++i) ASSERT_NEAR(small[i], large[i], 1e-5) << i;
}

// A modulator ends before the note that it modulates; legato notes glide to another velocity.
TEST(Buffers, OfAnySizeEndModulatorsTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const auto set = [&](int oscillator, int slot, double value) {
      const int param = ParamIndex::Block(oscillator, slot);
      synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
    };
    set(0, kSlotRetrigger, 1);
    set(0, kSlotLegato, 1);
    set(0, kSlotRelease, 500);
    set(1, kSlotOscOn, 1);
    set(1, kSlotRetrigger, 1);
    set(1, kSlotSendTo, 1);
    set(1, kSlotAfm, 1);
    SetLinkDepth(synth, kSourceVelocity, kSlotOctave, 0.2);
    host.Render(256);  // takes the link over
    host.Note(60, 120, 1000, 3000);
    host.Note(64, 30, 3000, 3000);
    return host.Render(5 * 4096, size).channels[0];
  };
  const std::vector<double> small = play(32), large = play(4096);
  for (size_t i = 0; i < small.size(); ++i) ASSERT_NEAR(small[i], large[i], 1e-5) << i;
}

// An arpeggiator that an LFO steps blends in through a pedal, and ends before the note that it
// blends into.
TEST(Buffers, OfAnySizeEndBlendsTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const auto set = [&](int param, double value) {
      synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
    };
    for (int o : {0, 1}) {
      set(ParamIndex::Block(o, kSlotOscOn), 1);
      set(ParamIndex::Block(o, kSlotRetrigger), 1);
    }
    set(ParamIndex::RoutingMatrixParam(kPedalDelay, 1), 1);
    set(ParamIndex::Block(1, kSlotSendTo), 1);
    set(ParamIndex::Block(1, kSlotBlend), 20);
    set(ParamIndex::Block(1, kSlotArpOn), 1);
    set(ParamIndex::Block(1, LfoSlot(3, kLfoWave)), 1);
    synth.HostSetParameter(ParamIndex::Block(1, LfoSlot(3, kLfoRate)), 0.2582);
    SetLinkDepth(synth, kSourceLfo + 7, ParamIndex::PerOscStepTrigger(1), 0.321);
    host.Note(57, 92, 1263, 11681);
    return host.Render(4 * 4096, size).channels[0];
  };
  const std::vector<double> small = play(32), large = play(4096);
  for (size_t i = 0; i < small.size(); ++i) ASSERT_NEAR(small[i], large[i], 1e-5) << i;
}

// An LFO takes a filter's mix to 0 and back and chooses the delay's type, also for a modulator; an
// oscillator's sound moves another mix; a crusher holds unevenly.
TEST(Buffers, OfAnySizeSwitchPedalsTheSame) {
  const auto play = [](int size) {
    TestHost host;
    Zarvine& synth = host.Make<Zarvine>();
    const auto set = [&](int param, double value) {
      synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
    };
    for (int o : {0, 1}) {
      set(ParamIndex::Block(o, kSlotOscOn), 1);
      set(ParamIndex::Block(o, kSlotRetrigger), 1);
    }
    set(ParamIndex::Block(1, kSlotSendTo), 1);
    set(ParamIndex::Block(1, kSlotAm), 1);
    synth.ArrangePedals({{kPedalBitcrusher}, {kPedalFilter}, {kPedalDelay}});
    set(2226, 8);   // "Bit Redux"
    set(2227, 80);  // "Bit Jitter"
    set(2229, 50);  // "Bit Mix"
    set(kParamDelayMix, 40);
    for (FxNodeId node : {kPedalBitcrusher, kPedalFilter, kPedalDelay}) {
      for (int o : {0, 1}) set(ParamIndex::RoutingMatrixParam(node, o), 1);
    }
    SetLinkDepth(synth, kSourceLfo, 2252, 0.8);  // "FX Filter Mix"
    SetLinkDepth(synth, kSourceLfo, 2258, 0.6);  // "Delay Type"
    SetLinkDepth(synth, kSourceOscillator, 2229, 0.5);
    host.Render(256);  // takes the links over
    for (int i = 0; i < 3; ++i) host.Note(48 + 9 * i, 100, 1000 + 7000 * i, 6000);
    return host.Render(7 * 4096, size).channels[0];
  };
  const std::vector<double> small = play(32), large = play(4096);
  for (size_t i = 0; i < small.size(); ++i) ASSERT_NEAR(small[i], large[i], 1e-5) << i;
}

// Notes of an arpeggiator or a legato find those that modulate them at their own frame, and steps
// faster than any buffer keep their pitches.
TEST(Buffers, OfAnySizeMatchNotesTheSame) {
  struct Setting {
    int oscillator, slot;
    double value;
  };
  const std::vector<Setting> patches[] = {
      {{1, kSlotAfm, 1}, {0, kSlotArpOn, 1}, {0, kSlotArpRate, 20}},
      {{1, kSlotAm, 1}, {1, kSlotLegato, 1}},
      {{1, kSlotBlend, 8}, {0, kSlotLegato, 1}},
      {{1, kSlotAm, 1},
       {1, kSlotLegato, 1},
       {1, kSlotRelease, 300},
       {1, kSlotArpOn, 1},
       {1, kSlotArpRate, 40},
       {1, kSlotStepGate, 0.3}},
      {{0, kSlotArpOn, 1}, {0, kSlotArpRate, 100}, {0, kSlotStepPitch, 7}},
  };
  for (const auto& patch : patches) {
    const auto play = [&](int size) {
      TestHost host;
      Zarvine& synth = host.Make<Zarvine>();
      const auto set = [&](int oscillator, int slot, double value) {
        const int param = ParamIndex::Block(oscillator, slot);
        synth.HostSetParameter(param, synth.GetParam(param)->Normalize(value));
      };
      for (int o : {0, 1}) {
        set(o, kSlotOscOn, 1);
        set(o, kSlotRetrigger, 1);
        set(o, kSlotRelease, o == 0 ? 300 : 0);
      }
      set(1, kSlotSendTo, 1);
      for (const auto [oscillator, slot, value] : patch) set(oscillator, slot, value);
      host.Render(256);
      host.Note(60, 120, 1000, 9000);
      host.Note(64, 100, 4000, 1500);
      host.Note(55, 90, 7000, 8000);
      return host.Render(5 * 4096, size).channels[0];
    };
    const std::vector<double> small = play(32), large = play(4096);
    for (size_t i = 0; i < small.size(); ++i) {
      ASSERT_NEAR(small[i], large[i], 1e-5) << i << " of patch " << &patch - patches;
    }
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
