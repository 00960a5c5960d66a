#include "engine/Arpeggiator.h"

#include <gtest/gtest.h>

#include <vector>

namespace zarvine {
namespace {

using iplug::IMidiMsg;

struct Played {
  int key;
  int64_t frame;
  int velocity = 127;  // 0: the note ends
  bool operator==(const Played&) const = default;
};

// At 48 kHz and 120 BPM "1/4" is 6000 frames a step.
class ArpeggiatorTest : public testing::Test {
 protected:
  struct State : OscillatorState {};

  ArpeggiatorTest() {
    state.sampleRate = 48000;
    arp.ReserveBuffers(kBlock);
    arp.settings.rate = 2.1;
    arp.settings.sync = true;
    arp.SetEnabled(true);
  }

  void On(int key, int at = 0) { Input(IMidiMsg::kNoteOn, key, 127, at); }
  void Off(int key, int at = 0) { Input(IMidiMsg::kNoteOff, key, 0, at); }
  void Input(uint8_t kind, int data1, int data2, int at) {
    arp.QueueInput(IMidiMsg::Make(kind, 0, data1, data2, at), sequenced, false);
  }

  // Everything that is played in the next frames.
  std::vector<Played> Run(int frames, int size = kBlock) {
    std::vector<Played> played;
    for (int done = 0; done < frames; done += size) {
      state.beatPosition = frame / 24000.0;
      arp.BeginBlock(size);
      arp.PlayTo(size);
      for (; !queue.IsEmpty(); queue.RemoveFront()) {
        const IMidiMsg& message = queue.Front();
        const int velocity = message.IsNoteOn() ? message.data2 : 0;
        played.push_back({message.data1, frame + message.offset, velocity});
      }
      queue.EndBlock(size);
      pulses.insert(pulses.end(), arp.StepOutput().begin(), arp.StepOutput().begin() + size);
      frame += size;
    }
    return played;
  }
  std::vector<int> StartedKeys(int frames) {
    std::vector<int> keys;
    for (const Played& note : Run(frames)) {
      if (note.velocity > 0) keys.push_back(note.key);
    }
    return keys;
  }
  std::vector<int64_t> Starts(int frames) {
    std::vector<int64_t> starts;
    for (const Played& note : Run(frames)) {
      if (note.velocity > 0) starts.push_back(note.frame);
    }
    return starts;
  }

  static constexpr int kBlock = 400;
  State state;
  MidiEventQueue queue;
  LfoRestarts restarts;
  Arpeggiator arp{state, queue, restarts};
  bool sequenced = false;
  int64_t frame = 0;
  std::vector<double> pulses;
};

TEST_F(ArpeggiatorTest, StepsLieOnTheSongsGridAndSwingMovesEverySecond) {
  On(60);
  const std::vector<int64_t> even = Starts(24000);
  ASSERT_EQ(even.size(), 4u);
  for (size_t i = 0; i < 4; ++i) EXPECT_NEAR(double(even[i]), 6000.0 * double(i), 1) << i;
  EXPECT_EQ(pulses[2999], 1);  // half a step
  EXPECT_EQ(pulses[3000], 0);

  arp.settings.swing = 1;
  const std::vector<int64_t> swung = Starts(24000);
  ASSERT_EQ(swung.size(), 4u);
  const int64_t expected[] = {24000, 33600, 36000, 45600};
  for (size_t i = 0; i < 4; ++i) EXPECT_NEAR(double(swung[i]), double(expected[i]), 1) << i;
}

TEST_F(ArpeggiatorTest, ANoteAtABarPlaysOnceAtAnyTempo) {
  for (double tempo = 60; tempo < 200; tempo += 1.7) {
    for (int bar = 0; bar < 60; ++bar) {
      arp.Reset();
      queue.Clear();
      On(60);
      state.tempo = tempo;
      state.beatPosition = 4 * bar;
      arp.BeginBlock(kBlock);
      arp.PlayTo(kBlock);
      ASSERT_FALSE(queue.IsEmpty());
      EXPECT_EQ(queue.Front().offset, queue.LastOffset()) << tempo << " BPM, bar " << bar;
    }
  }
}

TEST_F(ArpeggiatorTest, APhraseBeginsWithThePatternsFirstNote) {
  Run(10000);
  for (int key : {60, 64, 67, 72}) On(key);
  EXPECT_EQ(StartedKeys(24000), (std::vector{60, 64, 67, 72}));

  // Without a signal that steps, it is the only one.
  arp.settings.type = kArpStepTrigger;
  for (int mode : {kArpTransport, kArpStepReset, kArpKeyReset}) {
    arp.Reset();
    queue.Clear();
    arp.SetClockMode(mode);
    for (int key : {60, 64}) On(key, 10);
    EXPECT_EQ(StartedKeys(24000), std::vector{60}) << mode;
  }
}

TEST_F(ArpeggiatorTest, EachTypeHasItsOrder) {
  struct Case {
    int type;
    std::vector<int> keys;
  };
  const Case cases[] = {
      {kArpUp, {60, 64, 67, 71, 60, 64, 67}},     {kArpDown, {71, 67, 64, 60, 71, 67, 64}},
      {kArpUpDown, {60, 64, 67, 71, 67, 64, 60}}, {kArpDownUp, {71, 67, 64, 60, 64, 67, 71}},
      {kArpFlip, {60, 60, 71, 64, 67, 60, 71}},   {kArpPlayed, {67, 60, 71, 64, 67, 60, 71}},
  };
  for (const Case& one : cases) {
    SCOPED_TRACE(one.type);
    arp.Reset();
    queue.Clear();
    arp.settings.type = one.type;
    for (int key : {67, 60, 71, 64}) On(key);
    EXPECT_EQ(StartedKeys(42000), one.keys);
  }
}

TEST_F(ArpeggiatorTest, PolyPlaysAllNotesInLanesOfTheirOwn) {
  arp.settings.type = kArpPoly;
  for (int key : {60, 64, 67}) On(key);
  EXPECT_EQ(Run(400), (std::vector<Played>{{60, 0}, {64, 0}, {67, 0}}));
  for (int i = 0; i < 3; ++i) {
    int8_t lane = -1;
    EXPECT_TRUE(state.notes.laneQueue[size_t(std::vector{60, 64, 67}[size_t(i)])].Pop(lane));
    EXPECT_EQ(lane, i);
  }
  EXPECT_TRUE(state.arp.playsChords);
}

TEST_F(ArpeggiatorTest, GatesRestsAndJoinedSteps) {
  arp.settings.stepGate[0] = 0.5;
  arp.settings.stepGate[1] = 0;
  arp.settings.stepJoin[2] = true;
  arp.settings.stepPitch[3] = 7;
  On(60);
  const std::vector<Played> played = Run(24000);
  ASSERT_EQ(played.size(), 3u);
  EXPECT_EQ(played[0], (Played{60, 0}));
  EXPECT_NEAR(double(played[1].frame), 3000, 1);
  EXPECT_EQ(played[1].velocity, 0);
  EXPECT_NEAR(double(played[2].frame), 12000, 1);
  EXPECT_EQ(state.arp.noteOffset, 7);  // the fourth step goes on with the third one's note
  EXPECT_EQ(arp.OutputAt(1, kBlock), 7 / 24.0);
}

TEST_F(ArpeggiatorTest, OnlyStepsThatStartANoteRestartLfos) {
  state.lfos[1].retrigMode = kLfoRetrig;
  arp.settings.stepJoin[0] = arp.settings.stepJoin[1] = true;
  On(60);
  Run(24000);
  EXPECT_EQ(restarts.offsets[1].size(), 2u);  // the first and the last of four steps
}

TEST_F(ArpeggiatorTest, KeyResetStartsWithEveryKeyAndStepResetWithTheNextStep) {
  arp.SetClockMode(kArpKeyReset);
  On(60, 100);
  EXPECT_EQ(Starts(8000), (std::vector<int64_t>{100, 6100}));
  On(64, 50);
  EXPECT_EQ(Starts(800), (std::vector<int64_t>{8050}));

  arp.Reset();
  queue.Clear();
  arp.SetClockMode(kArpStepReset);
  arp.settings.stepPitch[0] = 5;
  Run(1200);  // to frame 10000
  On(60);
  EXPECT_EQ(Starts(1600), std::vector<int64_t>{});
  const std::vector<int64_t> starts = Starts(1200);
  ASSERT_EQ(starts.size(), 1u);
  EXPECT_NEAR(double(starts[0]), 12000, 1);
  EXPECT_EQ(state.arp.noteOffset, 5);
}

TEST_F(ArpeggiatorTest, KeyStepMovesOneStepForEachPress) {
  arp.SetKeyStep(true);
  for (int step = 0; step < kArpSteps; ++step) arp.settings.stepPitch[step] = step;
  On(60);
  Run(12000);
  EXPECT_EQ(state.arp.noteOffset, 0);
  On(64, 10);
  On(67, 20);
  EXPECT_EQ(StartedKeys(400).size(), 2u);
  EXPECT_EQ(state.arp.noteOffset, 2);

  std::fill(std::begin(arp.settings.stepGate), std::end(arp.settings.stepGate), 0.5);
  for (int size : {32, 1024, 8192}) {
    arp.Reset();
    queue.Clear();
    On(60);
    const int64_t start = frame;
    const std::vector<Played> played = Run(8192, size);
    ASSERT_EQ(played.size(), 2u) << size;
    EXPECT_NEAR(double(played[1].frame - start), 3000, 2) << size;
  }
}

TEST_F(ArpeggiatorTest, AFollowerEndsItsOwnNotes) {
  State other;
  MidiEventQueue notes;
  other.sampleRate = 48000;
  Arpeggiator follower(other, notes, restarts);
  follower.ReserveBuffers(kBlock);
  On(60);
  follower.FollowRoot(arp, false);
  follower.QueueInput(IMidiMsg::Make(IMidiMsg::kNoteOn, 0, 72, 127), false, false);
  int started = 0, ended = 0;
  for (int i = 0; i < 60; ++i) {
    if (i == 50) {
      Off(60);
      follower.QueueInput(IMidiMsg::Make(IMidiMsg::kNoteOff, 0, 72, 0), false, false);
    }
    follower.FollowRoot(arp, !arp.IsIdle());
    other.beatPosition = double(frame) / 24000;
    follower.BeginBlock(kBlock);
    follower.PlayTo(kBlock);
    Run(kBlock);
    for (; !notes.IsEmpty(); notes.RemoveFront()) {
      EXPECT_EQ(notes.Front().data1, 72);
      ++(notes.Front().IsNoteOn() ? started : ended);
    }
  }
  EXPECT_EQ(started, 4);
  EXPECT_EQ(ended, 4);
}

TEST_F(ArpeggiatorTest, ASignalStepsOrSelectsTheStep) {
  arp.settings.type = kArpStepTrigger;
  arp.stepTriggerLinked = true;
  const double signal[] = {0, 0.6, 0.5, 0.4, 0.6};
  std::fill(arp.stepTriggerLane.begin(), arp.stepTriggerLane.end(), 0.6);
  std::copy(std::begin(signal), std::end(signal), arp.stepTriggerLane.begin());
  On(60);
  EXPECT_EQ(Run(400), (std::vector<Played>{{60, 1}, {60, 3, 0}, {60, 4}}));

  arp.settings.type = kArpUnlocked;
  arp.settings.steps = 8;
  for (int step = 0; step < kArpSteps; ++step) arp.settings.stepPitch[step] = step;
  std::fill(arp.stepTriggerLane.begin(), arp.stepTriggerLane.end(), 1.0);
  Run(400);
  EXPECT_EQ(state.arp.noteOffset, 7);
}

TEST_F(ArpeggiatorTest, WhatIsLetGoStopsAndThePedalHoldsThePattern) {
  On(60);
  On(64);
  Input(IMidiMsg::kController, 64, 127, 1);
  Off(60, 2);
  Off(64, 2);
  EXPECT_EQ(StartedKeys(12000), (std::vector{60, 64}));
  Input(IMidiMsg::kController, 64, 0, 100);
  const std::vector<Played> played = Run(12000);
  ASSERT_EQ(played.size(), 3u);  // the step at 12000, then nothing is held
  EXPECT_EQ(played[2], (Played{60, 12100, 0}));
  EXPECT_TRUE(arp.IsIdle());
}

TEST_F(ArpeggiatorTest, OneStepRepeats) {
  arp.settings.steps = 1;
  On(60);
  EXPECT_EQ(Starts(18000).size(), 3u);
}

TEST_F(ArpeggiatorTest, VariationsStayInTheirRange) {
  arp.noteRandom = arp.velocityRandom = 1;
  arp.settings.rate = 60;  // a fast division, for many steps
  On(60);
  double lowest = 0, highest = 0;
  for (int i = 0; i < 600; ++i) {
    for (const Played& note : Run(400)) {
      EXPECT_TRUE(note.velocity == 0 || note.velocity >= 63) << note.velocity;
    }
    lowest = std::min(lowest, state.arp.noteOffset);
    highest = std::max(highest, state.arp.noteOffset);
  }
  EXPECT_EQ(lowest, -12);
  EXPECT_EQ(highest, 12);
}

}  // namespace
}  // namespace zarvine
