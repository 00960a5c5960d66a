/*
 * Drives a pedal board block by block and checks the samples that come out: how oscillators share
 * pedals, what a change of sends, settings or chain does to a sounding tone, and whether several
 * threads may use the board at once. The fixture owns the parameters, which the board reads
 * through a callback, and the oscillators' state. Render splits sounds into blocks, and Block
 * takes one through BeginBlock, SnapshotFxRouting, the sub-blocks and EndBlock. Levels and sends
 * set for one Render stay in force for the next.
 */
#include "engine/fx/PedalBoard.h"

#include <gtest/gtest.h>

#include <map>
#include <thread>

#include "engine/fx/FXReverb.h"
#include "engine/fx/PedalBreaks.h"
#include "engine/fx/PlayPedal.h"
#include "plugin/GlobalParameters.h"
#include "plugin/PluginInfo.h"
#include "support/AllocationCounter.h"

namespace zarvine {
namespace {

// A pedal board with the instrument's parameters, driven as its audio block does.
class PedalBoardTest : public testing::Test {
 protected:
  PedalBoardTest() { board.InitPedals(kRate); }

  void Set(int param, double value) { params[size_t(param)].Set(value); }

  void Arrange(const FxChainStages& stages) {
    FxChainChange change = board.PrepareFxChain(stages);
    board.ExchangeFxChain(change);
  }

  FxParamChangeList AllValues() const {
    FxParamChangeList list;
    for (int param = kFirstGlobalParam; param < kParameters; ++param) {
      const FxNodeId node = ParamIndex::FxNodeOfParam(param);
      if (node < 0 || !board.IsNodeUsed(node)) continue;
      list.Add({params[size_t(param)].Value(), 0xff, node, ParamIndex::PedalParam(param), true});
    }
    return list;
  }

  // One block from frame `from` of what the oscillators play into `out`.
  void Block(const std::map<int, Sound>& played, Sound& out, int from, int frames) {
    board.BeginBlock({});
    // Oscillators missing from the map keep the flag and pointers of an earlier block, so a test
    // that drops one has to reset it.
    for (auto& [o, sound] : played) {
      oscillators[size_t(o)].active = true;
      oscillators[size_t(o)].left = &sound.channels[0][size_t(from)];
      oscillators[size_t(o)].right = &sound.channels[1][size_t(from)];
    }
    board.SnapshotFxRouting(oscillators, int(out.channels.size()));
    double* outputs[20];
    for (size_t c = 0; c < 20; ++c) outputs[c] = &out.channels[c][size_t(from)];
    const FxParamChangeList values = AllValues();
    ForEachFxSubBlock(frames, [&](int offset, int length) {
      board.ApplyFxParamChanges(values, 0);
      board.ProcessFxRouting(outputs, length, offset);
    });
    cuts += board.Cuts().size();
    board.EndBlock();
  }

  // The first sound sets the length, so the map must not be empty and no other sound may be
  // shorter. The last block takes the rest: 4800 frames make nine blocks of 512 and one of 192.
  Sound Render(const std::map<int, Sound>& played) {
    const int frames = played.begin()->second.Frames();
    Sound out{kRate, std::vector<std::vector<double>>(20, std::vector<double>(size_t(frames)))};
    for (int i = 0; i < frames; i += 512) Block(played, out, i, std::min(512, frames - i));
    return out;
  }

  // What an oscillator's bus carries.
  static const std::vector<double>& Bus(const Sound& out, int oscillator) {
    return out.channels[size_t(4 + 2 * oscillator)];
  }

  // Stands before the board because members are built in this order and the board's callback reads
  // it.
  std::vector<iplug::IParam> params = [] {
    std::vector<iplug::IParam> defined(kParameters);
    DefineGlobalParameters(defined);
    return defined;
  }();
  PedalBoard board{[this](int param) { return params[size_t(param)].Value(); }};
  size_t cuts = 0;  // so far
  FxOscillators oscillators = [] {
    FxOscillators all;
    for (FxOscillator& oscillator : all) oscillator.level = 1;
    return all;
  }();
};

// A delay of 10 ms behind a distortion that does nothing, entered by half of each oscillator.
class SharedDelayTest : public PedalBoardTest {
 protected:
  // Sends scale what enters a pedal: an impulse of 1 is halved by the send to pedal 1 and again by
  // that to pedal 8, so 0.25 comes out, 10 ms or 480 frames later. Just two levels are raised, so
  // no other oscillator claims a share of a common pedal.
  SharedDelayTest() {
    for (FxOscillator& oscillator : oscillators) oscillator.level = 0;
    oscillators[0].level = oscillators[1].level = 1;
    for (int param : {kParamDelayTime1, kParamDelayTime2}) Set(param, 10);
    Set(kParamDelayMix, 100);
    Set(kParamDelayFeedback, 0);
    board.InitPedals(kRate);
    Arrange({{1}, {8}});
    for (FxNodeId node : {1, 8}) {
      for (int o : {0, 1}) board.SetSend(node, o, 0.5);
    }
  }
};

// With own pedals, the echo stays on the bus of the oscillator that made it. Once they share the
// delay, its 0.25 is split between the buses by equal levels, 0.125 each, though oscillator 1 sent
// in silence; the master still gets the whole.
TEST_F(SharedDelayTest, SumMakesOscillatorsShareAPedal) {
  const std::map<int, Sound> played = {{0, Impulse(1024)}, {1, Silence(1024)}};
  for (FxNodeId node : {1, 8}) board.SetSum(node, false);
  Sound out = Render(played);
  EXPECT_EQ(out.channels[0][480], 0.25);
  EXPECT_EQ(Bus(out, 0)[480], 0.25);
  EXPECT_EQ(out.Peak(4 + 2), 0);

  board.SetSum(8, true);
  out = Render(played);
  EXPECT_EQ(out.channels[0][480], 0.25);
  EXPECT_EQ(Bus(out, 0)[480], 0.125);
  EXPECT_EQ(Bus(out, 1)[480], 0.125);
}

// Lowering the silent oscillator's level moves its share of the pedals to the one that plays. The
// sum must not change on the way: the peak stays within 0.2 dB of 0.25, about 0.244 to 0.256.
TEST_F(SharedDelayTest, WhatIsHeardStaysAsLoudWhenAnotherEnds) {
  const Sound tone = Sine(100, 4800);
  oscillators[1].active = false;
  for (double level : {1.0, 0.99, 0.97, 0.9, 0.5, 0.1, 0.001, 0.0}) {
    oscillators[1].level = level;
    EXPECT_NEAR(Decibels(Render({{0, tone}}).Peak(0, 2400) / 0.25), 0, 0.2) << level;
  }
}

// A quiet one, of which nothing enters the delay: the loud one's sound changes its way.
TEST_F(SharedDelayTest, OneThatBeginsTakesItsShareWithoutAJump) {
  board.SetSend(8, 1, 0);
  std::map<int, Sound> played = {{0, Sine(100, 9728)}, {1, Silence(9728)}};
  for (auto& channel : played[1].channels) std::fill(channel.begin() + 5000, channel.end(), 1e-3);
  Sound out{kRate, std::vector<std::vector<double>>(20, std::vector<double>(9728))};
  FxTail tails[2];
  for (int at = 0; at < 9728; at += 512) {
    for (auto& [o, sound] : played) {
      oscillators[size_t(o)].tail = &tails[o];
      tails[o].Follow(&sound.channels[0][size_t(at)], &sound.channels[1][size_t(at)], 512, true,
                      kRate, {});
    }
    Block(played, out, at, 512);
  }
  const std::vector<double>& heard = out.channels[0];
  EXPECT_GT(out.Peak(0, 6000), 0.1);
  // A 100 Hz sine with a peak of 0.25 moves by at most 0.0033 per frame (0.25 * 2 pi * 100 /
  // 48000), so a step of 0.01 would be a jump.
  for (size_t i = 1; i < heard.size(); ++i) ASSERT_NEAR(heard[i], heard[i - 1], 0.01) << i;
}

// The delay of 4800 frames is longer than the tone of 4096, so its echo is still inside when the
// tone ends. The 9600 silent frames after the pause span two delay times, and an echo left behind
// would show up in them.
TEST_F(SharedDelayTest, FadedEchoesDontReturnWithTheNextNote) {
  for (int param : {kParamDelayTime1, kParamDelayTime2}) Set(param, 100);
  for (bool sum : {true, false}) {
    board.SetSum(8, sum);
    for (int rest : {2, 200}) {  // blocks
      for (int o : {0, 1}) oscillators[size_t(o)].level = 1;
      Render({{0, Sine(100, 4096)}});
      for (int o : {0, 1}) oscillators[size_t(o)] = {};
      for (int i = 0; i < rest; ++i) board.BeginBlock({});
      for (int o : {0, 1}) oscillators[size_t(o)].level = 1;
      EXPECT_EQ(Render({{0, Silence(9600)}}).Peak(), 0) << sum << ' ' << rest;
    }
  }
}

TEST_F(SharedDelayTest, SoloKeepsItsLoudness) {
  const Sound tone = Sine(100, 4800);
  // Block doesn't move this pointer along, so it needs the zeros of one full block.
  const std::vector<double> silenced(512, 0.0);
  oscillators[1].heard = silenced.data();
  oscillators[1].active = true;  // but kept out: nothing of it is passed
  EXPECT_NEAR(Render({{0, tone}}).Peak(0, 2400), 0.25, 0.01);

  // Own pedals: only the master is silenced.
  for (FxNodeId node : {1, 8}) board.SetSum(node, false);
  const Sound out = Render({{0, Silence(4800)}, {1, tone}});
  EXPECT_EQ(out.Peak(0, 2400), 0);
  EXPECT_GT(out.Peak(4 + 2, 2400), 0.1);
}

TEST_F(SharedDelayTest, ModulatorsPassTheirOwnPedalsAlone) {
  Arrange({{8}, {9}});
  board.BeginBlock({});
  // Filled with a sine at first, so silence in it must have been written there.
  Sound in = Impulse(1024), out = Sine(50, 1024);
  const auto process = [&](int oscillator) {
    board.ProcessOscillatorFx(oscillator, in.channels[0].data(), in.channels[1].data(),
                              out.channels[0].data(), out.channels[1].data(), 1024);
  };
  process(0);
  EXPECT_EQ(out.FirstSound(), 480);
  EXPECT_EQ(out.channels[0][480], 0.5);
  process(5);
  EXPECT_EQ(out.Peak(), 0);

  // The tail lasts as long as the pedals that it enters.
  Set(kParamReverbDecay, 16);
  // With pedal 9 entered the tail is 40 seconds, 1920000 frames. It stays so while sound comes in,
  // and 1024 silent frames bring it down to 1918976.
  board.SetSend(9, 0, 1);
  board.BeginBlock({});
  process(0);
  EXPECT_EQ(board.TailFrames(0), 40 * kRate);
  in = Silence(1024);
  process(0);
  EXPECT_EQ(board.TailFrames(0), 40 * kRate - 1024);
}

TEST_F(PedalBoardTest, OscillatorsSkipWhatTheyDontEnter) {
  Arrange({{0}, {10}, {1}});
  EXPECT_TRUE(board.HasActiveFxRouting());
  // Volume stages: own gains, or all through one.
  board.SetSend(10, 0, 0.5);
  board.SetSum(10, false);
  for (FxOscillator& oscillator : oscillators) oscillator.level = 0;
  oscillators[0].level = oscillators[1].level = 1;
  const std::map<int, Sound> played = {{0, Impulse(64)}, {1, Impulse(64)}};
  Sound out = Render(played);
  EXPECT_EQ(Bus(out, 0)[0], 0.5);
  EXPECT_EQ(Bus(out, 1)[0], 1);
  // Stage 10 now adds 0.5 and 1 and hands each oscillator half of the 1.5.
  board.SetSum(10, true);
  out = Render(played);
  EXPECT_EQ(Bus(out, 0)[0], 0.75);
  EXPECT_EQ(Bus(out, 1)[0], 0.75);

  Arrange({{0}, {1, 2}});
  EXPECT_FALSE(board.HasActiveFxRouting());
  // The limit lies here: 0.001 still counts as not entered. Sends take effect with BeginBlock, so
  // it has to run before the questions below.
  board.SetSend(1, 0, 0.001);
  board.SetSend(1, 1, 0.0011);
  board.BeginBlock({});
  EXPECT_FALSE(board.IsOscillatorRoutedToFx(0));
  EXPECT_TRUE(board.IsOscillatorRoutedToFx(1));

  // Pedals side by side add up.
  board.SetSend(1, 1, 1);
  board.SetSend(2, 1, 1);
  EXPECT_EQ(Bus(Render(played), 1)[0], 2);

  board.SetBypassed(true);
  board.BeginBlock({});
  EXPECT_FALSE(board.IsOscillatorRoutedToFx(1));
}

TEST_F(PedalBoardTest, BlocksAreCutIntoSubBlocks) {
  const auto lengths = [](int frames) {
    std::vector<int> all;
    int next = 0;
    ForEachFxSubBlock(frames, [&](int offset, int length) {
      EXPECT_EQ(offset, next);
      next += length;
      all.push_back(length);
    });
    return all;
  };
  EXPECT_EQ(lengths(31), std::vector<int>{31});
  EXPECT_EQ(lengths(100), (std::vector<int>{32, 32, 32, 4}));
  EXPECT_EQ(lengths(4096), std::vector<int>(128, 32));
}

TEST_F(PedalBoardTest, NewPedalsHaveThePresentSettings) {
  const auto chain3 = [](int param) { return ParamIndex::FxParamForRow(36, param); };
  Set(chain3(kParamDelayTime1), 10);
  Set(chain3(kParamDelayMix), 100);
  board.SetSend(36, 0, 1);
  // The rate may change while the pedals are being built.
  board.InitPedals(96000);
  // Built for 96000, where 10 ms are 960 frames. The exchange has to fit the pedals to the rate in
  // force by then, so the impulse comes at frame 480.
  FxChainChange change = board.PrepareFxChain({{36}});
  board.InitPedals(kRate);
  board.ExchangeFxChain(change);
  EXPECT_EQ(Render({{0, Impulse(1024)}}).FirstSound(), 480);
  EXPECT_EQ(board.Stages(), (FxChainStages{{36}}));
}

TEST_F(SharedDelayTest, ItsTimeIsWhatItWasSetToInThePause) {
  for (int param : {kParamDelayTime1, kParamDelayTime2}) Set(param, 20);
  EXPECT_NEAR(Render({{0, Impulse(2048)}}).channels[0][960], 0.25, 1e-9);
}

TEST_F(PedalBoardTest, AnEnteredPedalBreaksTheSoundOffThoughItsSettingsComeLater) {
  const int mix = kPedalTypeParams[kPedalEq] + kPedalMix[kPedalEq];
  Set(mix, 0);
  board.InitPedals(kRate);
  const Sound tone = Sine(200, 1024);
  Render({{0, tone}});
  cuts = 0;
  Set(mix, 50);
  // The send takes effect in BeginBlock, before ApplyFxParamChanges delivers the mix, so the cut
  // can't wait for the mix.
  board.SetSend(kPedalEq, 0, 1);
  Render({{0, tone}});
  EXPECT_GT(cuts, 0u);
}

// Its settings come with the first block of whoever enters it, which may be silent.
TEST_F(PedalBoardTest, APedalThatATonePassesByLeavesItPlaying) {
  const int mix = kPedalTypeParams[kPedalEq] + kPedalMix[kPedalEq];
  Set(mix, 0);
  board.InitPedals(kRate);
  board.SetSend(kPedalEq, 1, 1);
  const Sound tone = Sine(200, 1024);
  Render({{0, tone}});
  cuts = 0;
  Set(mix, 50);
  Render({{0, tone}});
  EXPECT_EQ(cuts, 0u);
}

// Though it does nothing else: their sounds add up.
TEST_F(PedalBoardTest, APedalBesideAnotherBreaksTheSoundOff) {
  Arrange({{kPedalEq, kPedalChorus}});
  board.SetSend(kPedalEq, 0, 1);
  const Sound tone = Sine(200, 1024);
  Render({{0, tone}});
  for (double send : {1, 0}) {
    cuts = 0;
    board.SetSend(kPedalChorus, 0, send);
    Render({{0, tone}});
    EXPECT_EQ(cuts, 1u) << send;
  }
  cuts = 0;
  board.SetSend(kPedalChorus, 1, 1);  // another oscillator
  Render({{0, tone}});
  EXPECT_EQ(cuts, 0u);
}

// One delay stays; others that do nothing come, move and go around it.
TEST_F(PedalBoardTest, EditingTheChainLeavesATonePlaying) {
  for (int param : {kParamDelayTime1, kParamDelayTime2}) Set(param, 10);
  Set(kParamDelayMix, 50);
  for (FxNodeId node = 0; node < kFxNodes; ++node) board.SetSend(node, 0, 1);
  const std::map<int, Sound> played = {{0, Sine(440, 512 * 300)}};
  Arrange({{8}});
  board.InitPedals(kRate);
  const Sound undisturbed = Render(played);

  // Starts the pedals afresh, as before the undisturbed pass, so that the two can be compared
  // sample by sample.
  board.InitPedals(kRate);
  Sound out{kRate, std::vector<std::vector<double>>(20, std::vector<double>(512 * 300))};
  FxChainStages stages = {{8}};
  for (int i = 0; i < 300; ++i) {
    // Three blocks deal with one node: it goes in on one side of the delay, moves to the other and
    // is taken out. For i from 3 to 5 this is node 19, first behind the delay, then before it.
    // Nodes run from 18 to 87 and start again at i = 210.
    const FxNodeId node = 18 + i / 3 % 70;
    if (i % 3 == 0) {
      stages.insert(stages.begin() + i % 2, {node});
    } else {
      stages.erase(std::find(stages.begin(), stages.end(), std::vector<FxNodeId>{node}));
      if (i % 3 == 1) stages.insert(stages.begin() + (i / 3 + 1) % 2, {node});
    }
    FxChainChange change = board.PrepareFxChain(stages);
    // Counting starts after PrepareFxChain, which may allocate. The exchange may not even free, so
    // the memory of a removed pedal has to be released later.
    const AllocationCounter locked;
    board.ExchangeFxChain(change);
    ASSERT_EQ(locked.Allocations() + locked.Frees(), 0);
    Block(played, out, i * 512, 512);
  }
  EXPECT_EQ(stages, (FxChainStages{{8}}));
  EXPECT_EQ(out.channels[0], undisturbed.channels[0]);
}

TEST_F(PedalBoardTest, BlocksAllocateNothing) {
  FxChainStages all;
  for (FxNodeId node = 0; node < 10; ++node) {
    all.push_back({node});
    board.SetSend(node, 0, 1);
    board.SetSend(node, 1, 1);
  }
  for (int mix : {2218, 2224, 2229, 2234, 2238, 2242, 2247, 2252, 2256, 2261}) Set(mix, 50);
  Arrange(all);
  const std::map<int, Sound> played = {{0, Sine(440, 51200)}, {1, Sine(660, 51200)}};
  Sound out{kRate, std::vector<std::vector<double>>(20, std::vector<double>(51200))};
  Block(played, out, 0, 512);
  const AllocationCounter counter;
  // AllValues and Block run inside the counted stretch too, so they must not allocate either. The
  // first block stays outside it.
  for (int i = 1; i < 100; ++i) {
    Set(2260, 0.1 + i % 50 * 0.1);  // "Reverb Size"
    board.SetSum(i % 10, i % 3 == 0);
    Block(played, out, i * 512, 512);
  }
  EXPECT_EQ(counter.Allocations(), 0);
  EXPECT_GT(out.Rms(0, 25600), 1e-3);
}

TEST_F(PedalBoardTest, NoSendGetsLostWhileTheBoardFollows) {
  Arrange({{1}});
  for (int round = 0; round < 200; ++round) {
    std::thread knob([&] {
      // The last value is (round + 10) % 2: 1 in odd rounds, 0 in even ones.
      for (int i = 0; i <= 10; ++i) board.SetSend(1, 0, (round + i) % 2);
    });
    for (int i = 0; i < 20; ++i) board.BeginBlock({});
    knob.join();
    // Must find that value even if an earlier BeginBlock was reading the sends while it was
    // written.
    board.BeginBlock({});
    ASSERT_EQ(board.IsOscillatorRoutedToFx(0), round % 2 == 1);
  }
}

TEST_F(PedalBoardTest, IsEditedWhileItPlays) {
  std::mutex engineLock;
  std::atomic<bool> done = false;
  std::thread knobs([&] {
    for (unsigned i = 0; !done; ++i) {
      board.SetSend(i % kFxNodes, i % kOscillators, i % 3 * 0.5);
      board.SetSum(i % kFxNodes, i % 5 == 0);
      board.MarkTailsChanged();
    }
  });
  std::thread editor([&] {
    for (int i = 0; i < 200; ++i) {
      FxChainStages stages = board.Stages();
      if (i % 7 == 6) stages.pop_back();
      const FxNodeId node = i * 5 % kFxNodes;
      if (!board.IsNodeUsed(node)) stages.push_back({node});
      // Made before the lock is taken and declared before it, so the lock is released first and
      // what the change still holds is freed outside it.
      FxChainChange change =
          i % 50 == 49 ? board.PrepareInitialFxChain() : board.PrepareFxChain(stages);
      std::lock_guard lock(engineLock);
      board.ExchangeFxChain(change);
    }
    done = true;
  });
  const std::map<int, Sound> played = {{0, Sine(440, 512)}, {1, Sine(660, 512)}};
  Sound out{kRate, std::vector<std::vector<double>>(20, std::vector<double>(512))};
  while (!done) {
    // The playing thread doesn't wait for the editor; it tries again.
    if (!engineLock.try_lock()) continue;
    Block(played, out, 0, 512);
    board.EstimateFxTail(0, 120);
    engineLock.unlock();
  }
  knobs.join();
  editor.join();
  EXPECT_TRUE(std::isfinite(out.Rms()));
}

// Counts what reaches it.
struct CountingPedal : FXBase {
  int count = 0;
  void Init(double) override {}
  void SetParam(int, double) override { ++count; }
  void Render(double*, double*, int) override {}
  void ClearSound() override {}
};

// The first value passes though it is 0, so the slot can't count 0 as already given. The
// comparison is exact: the smallest double above 0 is a new value.
TEST(FxPedalSlot, GivesAValueOnce) {
  FxPedalSlot slot;
  auto pedal = std::make_unique<CountingPedal>();
  // Outlives the move below, since the pointer changes hands but the pedal stays in place.
  const int& count = pedal->count;
  slot.pedal = std::move(pedal);
  slot.Give(3, 0);
  slot.Give(3, 0);
  EXPECT_EQ(count, 1);
  slot.Give(4, 0);
  slot.Give(3, std::nextafter(0.0, 1.0));
  EXPECT_EQ(count, 3);
}

}  // namespace
}  // namespace zarvine
