#include "engine/ZarvineDSP.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "dsp/voice/Voice.h"
#include "engine/ParamIndex.h"
#include "support/AllocationCounter.h"
#include "support/TestEngine.h"

namespace zarvine {
namespace {

using iplug::IMidiMsg;

int BusyVoices(ZarvineDSP& engine) {
  const auto voices = engine.ActiveVoices();
  return int(std::count_if(voices.begin(), voices.end(), [](Voice& v) { return v.GetBusy(); }));
}

TEST(ZarvineDSP, Key69SoundsAt440HertzUntilItsReleaseHasPassed) {
  TestEngine synth;
  synth.On(69);
  const Sound sound = synth.Render(96000);
  EXPECT_NEAR(sound.Frequency(0, 48000), 440, 0.05);
  EXPECT_NEAR(sound.Peak(0, 48000), 0.35, 0.0035);
  EXPECT_EQ(sound.channels[0], sound.channels[1]);

  synth.Off(69);
  int frames = 0;
  for (; synth.engine.AreVoicesActive() && frames < 96000; frames += 256) synth.Render(256);
  EXPECT_NEAR(frames / 48000.0, 0.4, 0.02);
}

TEST(ZarvineDSP, NotesStartOnTheirFrames) {
  const auto render = [](bool second) {
    TestEngine synth;
    synth.Set(kSlotAttack, 0);
    synth.Set(kSlotWaveform, kWaveSawUp);
    synth.On(60, 127, 10);
    if (second) synth.On(67, 127, 100);
    return synth.Render(256).channels[0];
  };
  const std::vector<double> one = render(false), two = render(true);
  const auto start = std::find_if(one.begin(), one.end(), [](double x) { return x != 0; });
  EXPECT_EQ(start - one.begin(), 10);
  EXPECT_EQ(std::mismatch(one.begin(), one.end(), two.begin()).first - one.begin(), 100);
}

TEST(ZarvineDSP, TheNinthKeyTakesTheOldest) {
  TestEngine synth;
  for (int i = 0; i < 9; ++i) synth.On(60 + i, 100, i * 300);
  synth.Render(4800);
  EXPECT_FALSE(synth.engine.IsVoiceSoundingForKey(60));
  for (int i = 1; i < 9; ++i) EXPECT_TRUE(synth.engine.IsVoiceSoundingForKey(60 + i)) << i;
}

// ---- Parameters

TEST(ZarvineDSP, KeepsEachParameterInTheVoicesUnit) {
  TestEngine synth;
  const SlotValues& params = synth.engine.params;
  for (int slot = 0; slot < kBlockSlots; ++slot) {
    synth.Set(slot, 40);
    double expected = 40;
    switch (slot) {
      case kSlotVolume:
      case kSlotPulseWidth:
      case kSlotPulseWidthRandom:
      case kSlotWidth:
      case kSlotDetune:
      case kSlotSustain:
      case kSlotPan:
      case kSlotVelSens:
      case kSlotVocSibilance:
      case kSlotVocTrack:
      case kSlotResonance:
      case kSlotFilterEnvAmount:
      case kSlotFilterVelocity:
      case kSlotFilterKeyTrack:
      case kSlotFilterSustain:
      case kSlotArpSwing:
      case kSlotFxBias:
      case kSlotFxMix:
      case kSlotJitter:
        expected = 0.4;
        break;
      case kSlotPhase:
        expected = 40 / 360.0;
        break;
      case kSlotFxDrive:
        expected = 1;
        break;
      case kSlotVocSmooth:
        expected = 1 - std::pow(0.1, 1.6);
        break;
      default:
        if (slot >= kSlotLfo && slot < kSlotArpOn) continue;  // below
        if (slot >= kSlotLfoStartPhase && slot < kSlotLfoHold) continue;
    }
    EXPECT_DOUBLE_EQ(params[slot], expected) << slot;
  }
  synth.Set(kSlotUnison, 0);
  EXPECT_EQ(params[kSlotUnison], 1);
  synth.Set(kSlotWaveform, 2.7);
  EXPECT_EQ(params.Whole(kSlotWaveform), kWaveSawDown);
}

TEST(ZarvineDSP, LfoParametersReachTheEngineAndEveryVoice) {
  TestEngine synth;
  const double values[kLfoFields] = {5, 50, 1, 1, 4, 30, 20, 30, 60, 40};
  for (int field = 0; field < kLfoFields; ++field) {
    synth.Set(LfoSlot(2, LfoField(field)), values[field]);
  }
  synth.Set(kSlotLfoStartPhase + 2, 90);
  synth.Set(kSlotLfoHold + 2, 1);
  synth.Set(kParamPolyphony, 128);
  for (int i = 0; i < 12; ++i) synth.On(50 + i);
  synth.Render(256);
  for (const LfoGenerator* lfo :
       {&synth.engine.lfos[2], &synth.engine.ActiveVoices()[11].lfos[2]}) {
    EXPECT_EQ(lfo->rate, 5);
    EXPECT_EQ(lfo->gain, 0.5);
    EXPECT_TRUE(lfo->sync);
    EXPECT_EQ(lfo->retrigMode, kLfoRetrig);
    EXPECT_EQ(lfo->shape, kLfoSquare);
    EXPECT_EQ(lfo->sustain, 0.6);
    EXPECT_EQ(lfo->startPhase, 0.25);
    EXPECT_TRUE(lfo->hold);
    EXPECT_NEAR(lfo->envelope.attackIncrement, 1 / (48000 * 0.020), 1e-9);
  }
  EXPECT_EQ(synth.engine.lfos[2].envAmount, 0);  // each note fades its own
  EXPECT_EQ(synth.engine.ActiveVoices()[0].lfos[2].envAmount, 0.3);
}

TEST(ZarvineDSP, PolyphonyStaysWithinItsVoices) {
  TestEngine synth;
  synth.Set(kParamPolyphony, 200);
  EXPECT_EQ(synth.engine.allocator.activeVoiceCount, 128);
  for (int i = 0; i < 12; ++i) synth.On(50 + i);
  synth.Render(256);
  EXPECT_EQ(BusyVoices(synth.engine), 12);
  synth.Set(kParamPolyphony, 0);
  EXPECT_EQ(synth.engine.allocator.activeVoiceCount, 1);
  synth.Set(kParamPolyphony, 128);
  EXPECT_EQ(BusyVoices(synth.engine), 1);
}

TEST(ZarvineDSP, ALowerPolyphonyFadesAnyNumberOfNotes) {
  TestEngine synth;
  synth.Set(kParamPolyphony, 128);
  for (int key = 10; key < 50; ++key) synth.On(key);
  const double before = synth.Render(4800).channels[0].back();
  synth.Set(kParamPolyphony, 1);
  const Sound after = synth.Render(480);
  EXPECT_GT(std::abs(before), 1);
  EXPECT_NEAR(after.channels[0][0], before, 0.1);
}

TEST(ZarvineDSP, SwitchingTheArpeggiatorOnEndsWhatSounds) {
  TestEngine synth;
  synth.On(60);
  synth.Render(4800);
  synth.Set(kSlotArpOn, 1);
  synth.Render(48000);
  EXPECT_FALSE(synth.engine.AreVoicesActive());

  synth.On(64);
  synth.Render(4800);
  EXPECT_TRUE(synth.engine.AreVoicesActive());
  synth.Set(kSlotArpOn, 0);  // its own notes must not hang either
  synth.Render(48000);
  EXPECT_FALSE(synth.engine.AreVoicesActive());
}

TEST(ZarvineDSP, ThePedalHoldsTheChordOfAnArpeggiatorAndNotItsSteps) {
  TestEngine synth;
  synth.Set(kSlotRelease, 1);
  synth.Midi(IMidiMsg::kController, 64, 127);
  synth.On(60);
  synth.Render(4800);
  synth.Set(kSlotArpOn, 1);  // it frees the voices
  synth.Midi(IMidiMsg::kController, 64, 127);
  synth.Set(kSlotArpRate, 10);
  for (int step = 0; step < kArpSteps; ++step) synth.Set(kSlotStepGate + step, 0.5);
  synth.On(60);
  synth.Off(60, 1000);
  const Sound sound = synth.Render(48000);
  int silent = 0;  // between the steps
  for (int at = 12000; at < 48000; at += 400) silent += sound.Peak(0, at, at + 400) < 1e-3;
  EXPECT_GT(silent, 10);
  synth.Midi(IMidiMsg::kController, 64, 0);
  synth.Render(9600);
  EXPECT_EQ(BusyVoices(synth.engine), 0);
}

// As wheels do.
TEST(ZarvineDSP, AftertouchThatIsHeldReachesAnOscillatorThatIsSwitchedOn) {
  TestEngine synth;
  synth.Set(kSlotOscOn, 0);
  synth.Link(kSharedAftertouch, kSlotTune, 0.5);
  synth.Midi(IMidiMsg::kChannelPressure, 127, 0);
  synth.Render(256);
  synth.Set(kSlotOscOn, 1);
  synth.On(69);
  EXPECT_NEAR(synth.Render(24000).Frequency(0, 12000), 880, 1);
}

TEST(ZarvineDSP, NotesSoundTheSameInBuffersOfAnySize) {
  const auto render = [](int buffer) {
    TestEngine synth(48000, buffer);
    synth.Set(kSlotAttack, 0);
    for (int i = 0; i < 8; ++i) {
      synth.On(50 + 3 * i, 100, 1000 * i);
      synth.Off(50 + 3 * i, 1000 * i + 900);
    }
    return synth.Render(8192).channels[0];
  };
  const std::vector<double> small = render(32), large = render(4096);
  for (size_t i = 0; i < small.size(); ++i) ASSERT_NEAR(small[i], large[i], 1e-5) << i;
}

TEST(ZarvineDSP, SwitchingTheArpeggiatorOnLeavesTheTailOfAStolenVoiceAlone) {
  TestEngine synth;
  synth.On(60);
  synth.Render(4800);
  synth.engine.ActiveVoices()[0].HandOffToTail();
  synth.Set(kSlotArpOn, 1);
  synth.Render(48000);
  EXPECT_EQ(BusyVoices(synth.engine), 0);
}

// However long the blocks are, so that a bounce sounds like playing.
TEST(ZarvineDSP, AnArpeggiatorsNoteRestartsLfosAtItsOwnFrame) {
  const auto lfo = [](int blockSize) {
    TestEngine synth(48000, blockSize);
    synth.Set(LfoSlot(0, kLfoRetrigger), kLfoRetrig);
    synth.Set(LfoSlot(0, kLfoWave), kLfoSawUp);
    synth.Set(LfoSlot(0, kLfoGain), 100);
    synth.Set(LfoSlot(0, kLfoRate), 3);
    synth.Link(kOwnLfo, kSlotCutoff, 0.1);
    synth.Set(kSlotArpOn, 1);
    synth.Set(kSlotArpRate, 7);
    synth.On(60, 127, 30);
    std::vector<double> values;
    for (int frame = 0; frame < 48000; frame += blockSize) {
      synth.Render(blockSize);
      const double* lane = synth.engine.lanes.lfo[0];
      values.insert(values.end(), lane, lane + blockSize);
    }
    return values;
  };
  const std::vector<double> fine = lfo(32), coarse = lfo(4000);
  for (size_t i = 0; i < 48000; ++i) ASSERT_NEAR(fine[i], coarse[i], 1e-6) << i;
}

TEST(ZarvineDSP, ALinkedArpeggiatorStepsWithItsRoot) {
  TestEngine root, follower;
  root.Set(kSlotArpOn, 1);
  root.Set(kSlotArpRate, 30);
  for (int step = 0; step < kArpSteps; ++step) root.Set(kSlotStepPitch + step, step);
  root.On(60);
  root.Render(10000);
  for (int i = 0; i < 100; ++i) {
    follower.block = root.block;
    follower.engine.FollowArpeggiator(root.engine, true);
    if (i == 0) follower.On(60);
    root.Render(256);
    follower.Render(256);
    EXPECT_EQ(follower.engine.arpeggiator.currentStep, root.engine.arpeggiator.currentStep) << i;
    EXPECT_EQ(follower.engine.arp.noteOffset, root.engine.arp.noteOffset) << i;
  }
  EXPECT_TRUE(follower.engine.IsVoiceSoundingForKey(60));
}

// ---- Notes

// Notes of other oscillators look for the voice that plays their key, also where it begins anew.
TEST(ZarvineDSP, AVoiceThatHasEndedPlaysNoKey) {
  TestEngine synth;
  synth.On(60);
  synth.Off(60, 1000);
  synth.Render(48000);
  EXPECT_FALSE(synth.engine.AreVoicesActive());
  for (const Voice& voice : synth.engine.ActiveVoices()) EXPECT_FALSE(voice.PlaysKey(60));
}

TEST(ZarvineDSP, AnOscillatorThatIsOffKeepsOnlyTheNewestPedal) {
  TestEngine synth;
  synth.Set(kSlotOscOn, 0);
  for (int i = 0; i < 100; ++i) synth.Midi(IMidiMsg::kController, 64, i % 2 ? 127 : 0, i);
  synth.On(60);
  EXPECT_EQ(synth.Render(4800).Peak(), 0);
  synth.Set(kSlotOscOn, 1);
  synth.On(64, 127, 10);
  synth.Off(64, 2000);
  synth.Render(48000);
  EXPECT_FALSE(synth.engine.IsVoiceSoundingForKey(60));
  EXPECT_TRUE(synth.engine.IsVoiceSoundingForKey(64));  // the pedal is still down
}

TEST(ZarvineDSP, AnOscillatorThatIsOffLearnsBendRanges) {
  TestEngine synth;
  synth.Set(kSlotOscOn, 0);
  const std::pair<int, int> messages[] = {{101, 0}, {100, 0}, {6, 24}};
  for (const auto& [controller, value] : messages) {
    synth.engine.ProcessMidiMsg(IMidiMsg::Make(IMidiMsg::kController, 2, controller, value));
  }
  EXPECT_EQ(synth.engine.channels[2].pitchBendRange, 24);
}

TEST(ZarvineDSP, PlaysOnlyTheKeysOfItsSplit) {
  TestEngine synth;
  synth.Set(kSlotSplitOn, 1);
  synth.Set(kSlotSplitLow, 48);
  synth.Set(kSlotSplitHigh, 72);
  for (int key : {47, 48, 72, 73}) synth.On(key);
  synth.Render(256);
  EXPECT_EQ(BusyVoices(synth.engine), 2);
  synth.Set(kSlotSplitLow, 60);
  for (int key : {47, 48, 72, 73}) synth.Off(key);
  synth.Render(48000);
  EXPECT_FALSE(synth.engine.AreVoicesActive());  // no key hangs that was held before
}

TEST(ZarvineDSP, ANoteBeginsTheSameWhateverItsVoicePlayedBefore) {
  TestEngine synth;
  synth.Set(kParamPolyphony, 1);
  synth.Set(kSlotRetrigger, 1);
  synth.Link(kSharedKeytrack, kSlotPhase, 0.8);
  std::vector<double> first;
  for (int key : {60, 84, 60}) {
    synth.On(key);
    const Sound begin = synth.Render(1000);
    synth.Off(key);
    synth.Render(48000);
    if (key != 60) continue;
    if (first.empty()) first = begin.channels[0];
    EXPECT_EQ(begin.channels[0], first);
  }
}

TEST(ZarvineDSP, AMelodyGlidesFromItsOwnLastNoteOverAHeldBass) {
  TestEngine synth;
  synth.Set(kSlotAlwaysGlide, 1);
  synth.Set(kSlotGlissando, 50);
  synth.Set(kSlotRelease, 1);
  synth.On(33);
  synth.Render(9600);
  double last = 55;  // Hz
  for (int key : {69, 72, 76, 72, 71, 69, 67, 65, 64, 62, 60, 69}) {
    synth.On(key);
    synth.Render(10);
    for (const Voice& voice : synth.engine.ActiveVoices()) {
      if (voice.key != key) continue;
      EXPECT_NEAR(voice.glideStartFrequency, last, 0.01) << key;
    }
    last = 440 * std::exp2((key - 69) / 12.0);
    synth.Render(9600);
    synth.Off(key);
    synth.Render(key % 2 ? 10 : 9600);  // some notes after a rest
  }
}

TEST(ZarvineDSP, NotesGlideByTheKeysHeldAtTheirFramesInBlocksOfAnySize) {
  struct {
    int second, firstEnds;  // frames
    bool glides;
  } const cases[] = {
      {4800, 4810, true}, {4800, 4790, false}, {2300, 9000, false}, {2500, 9000, true}};
  for (const auto& c : cases) {
    for (int block : {64, 1024, 8192}) {
      TestEngine synth(48000, block);
      synth.Set(kSlotGlissando, 50);
      synth.On(57);
      synth.On(69, 127, c.second);
      synth.Off(57, c.firstEnds);
      synth.Render(8192);
      const Voice& voice = synth.engine.ActiveVoices()[1];
      EXPECT_EQ(voice.glideStartFrequency, c.glides ? 220 : 440) << c.second << ' ' << block;
    }
  }
}

// Their first notes sound already when the next ones come.
TEST(ZarvineDSP, StrummedChordsGlideWithoutAJump) {
  for (bool always : {false, true}) {
    TestEngine synth;
    synth.Set(kSlotSmartGlide, 1);
    synth.Set(kSlotAlwaysGlide, always);
    synth.Set(kSlotGlissando, 5);
    for (int key : {60, 64, 67}) synth.On(key);
    for (int key : {60, 64, 67}) synth.Off(key, 9600);
    synth.Render(14400);
    for (int i = 0; i < 3; ++i) synth.On(65 + 4 * i, 127, 480 * i);
    const Voice& first = synth.engine.ActiveVoices()[3];
    synth.Render(470);
    for (int i = 0; i < 10; ++i) {
      EXPECT_NEAR(first.currentFrequency, 349.23, 0.01) << always;
      synth.Render(100);
    }
  }
}

TEST(ZarvineDSP, LegatoNotesGlideForThreeMilliseconds) {
  TestEngine synth;
  synth.Set(kSlotLegato, 1);
  synth.On(57);
  synth.Render(4800);
  synth.On(69);
  Voice& voice = synth.engine.ActiveVoices()[0];
  synth.Render(100);
  EXPECT_EQ(BusyVoices(synth.engine), 1);
  EXPECT_GT(voice.currentFrequency, 300);
  EXPECT_LT(voice.currentFrequency, 430);
  synth.Render(50);
  EXPECT_DOUBLE_EQ(voice.currentFrequency, 440);

  synth.Off(69);
  synth.Render(256);
  EXPECT_DOUBLE_EQ(voice.targetFrequency, 220);
  EXPECT_FALSE(voice.IsReleased());
}

TEST(ZarvineDSP, LinkedNotesHoldBackOldNoteOffsUntilTheNewNotesPlay) {
  TestEngine synth;
  synth.Set(kSlotLegato, 1);
  synth.On(60);
  synth.Render(4800);
  std::array<bool, kKeys> sounding{}, chord{};
  sounding[60] = chord[64] = true;
  EXPECT_TRUE(synth.engine.ApplyLinkedNoteMask(sounding, chord));
  synth.Off(60);
  synth.On(64, 127, 1);
  synth.Render(2);
  EXPECT_EQ(BusyVoices(synth.engine), 1);
  EXPECT_FALSE(synth.engine.ActiveVoices()[0].IsReleased());  // it moved on to 64
  synth.engine.EndLinkedNotes();
  synth.Render(256);
  EXPECT_TRUE(synth.engine.IsVoiceSoundingForKey(64));
  synth.Off(64);
  synth.Render(48000);
  EXPECT_FALSE(synth.engine.AreVoicesActive());
}

TEST(ZarvineDSP, StartingTheSongKeepsHeldKeysOnly) {
  TestEngine synth;
  synth.Set(kSlotRelease, 5000);
  synth.On(60);
  synth.On(64);
  synth.Off(64, 4800);
  synth.Render(9600);
  synth.block.transportRunning = true;
  synth.Render(4800);
  EXPECT_TRUE(synth.engine.IsVoiceSoundingForKey(60));
  EXPECT_FALSE(synth.engine.IsVoiceSoundingForKey(64));
}

TEST(ZarvineDSP, KillingAllNotesLeavesSilenceAndWorkingKeys) {
  TestEngine synth;
  for (int key = 60; key < 66; ++key) synth.On(key);
  synth.Render(4800);
  synth.engine.QueueMidiMessage(IMidiMsg::Make(IMidiMsg::kNoteOn, 0, 70, 100));
  synth.engine.KillAllNotes();
  EXPECT_EQ(synth.Render(4800).Peak(), 0);
  synth.On(60);
  EXPECT_GT(synth.Render(4800).Peak(), 0.1);
}

// ---- Modulation

TEST(ZarvineDSP, SumsWhatLinksAdd) {
  TestEngine synth;
  ZarvineDSP& engine = synth.engine;
  synth.Link(kSharedMacro, kSlotCutoff, 1);
  synth.Link(SharedModSource(kSharedOsc + 2), kSlotPan, 0.5);
  synth.Link(kSharedVelocity, kSlotPan, 5e-8);
  synth.Set(kParamMacro, 0.5);
  engine.modulation.osc[2] = 0.1;
  synth.Render(256);
  EXPECT_DOUBLE_EQ(engine.ComputeModulatedParam(kSlotCutoff), 1);
  EXPECT_NEAR(engine.ComputeModulatedParam(kSlotPan), 0.5, 1e-6);
  EXPECT_EQ(engine.modulation.routes.shared[kSharedVelocity].count, 0);
}

TEST(ZarvineDSP, AnLfoRunsWhileAnythingUsesIt) {
  TestEngine synth;
  ZarvineDSP& engine = synth.engine;
  synth.Set(LfoSlot(0, kLfoWave), kLfoSquare);
  synth.Render(256);
  EXPECT_EQ(engine.GetLfoOutput(0), 0);
  synth.Link(OwnModSource(kOwnLfo), kSlotVolume, 0.5);
  synth.Render(256);
  EXPECT_NE(engine.GetLfoOutput(0), 0);
  engine.SetLfoExternallyUsed(0, true);
  synth.Link(OwnModSource(kOwnLfo), kSlotVolume, 0);
  synth.Render(256);
  EXPECT_NE(engine.GetLfoOutput(0), 0);
  engine.SetLfoExternallyUsed(0, false);
  synth.Render(256);
  EXPECT_EQ(engine.GetLfoOutput(0), 0);
}

TEST(ZarvineDSP, ASyncedLfoAtAQuarterRunsAtEightHertz) {
  TestEngine synth;
  synth.Set(LfoSlot(0, kLfoRate), 2.1);
  synth.Set(LfoSlot(0, kLfoSync), 1);
  synth.Link(OwnModSource(kOwnLfo), kSlotVolume, 0.5);
  Sound lfo{48000, {{}}};
  for (int i = 0; i < 375; ++i) {
    synth.Render(256);
    lfo.channels[0].insert(lfo.channels[0].end(), synth.engine.lanes.lfo[0],
                           synth.engine.lanes.lfo[0] + 256);
  }
  EXPECT_NEAR(lfo.Frequency(), 8, 0.01);
}

// ---- Samples

// Plays a sample of two sines that never repeats, at its own speed and level.
struct SamplePlayer : TestEngine {
  SamplePlayer() {
    std::vector<float> wave(96000);
    for (size_t i = 0; i < wave.size(); ++i) {
      wave[i] = float(0.3 * std::sin(0.01 * double(i)) + 0.3 * std::sin(0.0141421 * double(i)));
    }
    engine.sample.Set(std::make_shared<SampleBuffer>(wave, 48000));
    engine.dcBlocker = false;
    Set(kSlotWaveform, kWaveSample);
    Set(kSlotRetrigger, 1);
    Set(kSlotAttack, 0);
    Set(kSlotSustain, 100);
    Set(kSlotRelease, 0.1);
  }
  std::vector<double> PlayNote(int key) {
    On(key);
    Off(key, 4800);
    const std::vector<double> sound = Render(4800).channels[0];
    Render(4800);
    return sound;
  }
};

TEST(ZarvineDSP, PingPongStartsEachOfFourNotesFiveMillisecondsLater) {
  SamplePlayer player;
  const std::vector<double> plain = player.PlayNote(60);
  player.Set(kSlotPingPong, 1);
  for (int note = 0; note < 5; ++note) {
    const std::vector<double> sound = player.PlayNote(60);
    const int later = note % 4 * 240;
    for (int t = 1000; t < 3000; t += 100) {
      EXPECT_NEAR(sound[size_t(t)], plain[size_t(t + later)], 0.002) << note << " " << t;
    }
  }
}

std::vector<double> Noise(size_t frames) {
  std::vector<double> noise(frames);
  uint32_t x = 1;
  for (double& value : noise) value = (x = x * 1664525 + 1013904223) / 2147483648.0 - 1;
  return noise;
}

TEST(ZarvineDSP, AVocoderThatFollowsTheKeysTakesLeapsWithoutABurst) {
  TestEngine synth;
  synth.Set(kSlotVocoder, 1);
  synth.Set(kSlotVocTrack, 100);
  synth.Set(kSlotWaveform, kWaveSawUp);
  const std::vector<double> noise = Noise(256);
  synth.engine.SetSidechainInput(noise.data(), noise.data());
  for (int key : {60, 96, 36, 100, 24}) {
    synth.On(key);
    EXPECT_LT(synth.Render(9600).Peak(), 3) << key;
    synth.Off(key);
  }
}

TEST(ZarvineDSP, AVocoderSoundsOnlyWhileItsSidechainDoes) {
  TestEngine synth;
  synth.Set(kSlotVocoder, 1);
  synth.Set(kSlotWaveform, kWaveSawUp);
  const std::vector<double> silence(256), noise = Noise(256);
  synth.On(48);
  synth.engine.SetSidechainInput(silence.data(), silence.data());
  EXPECT_LT(synth.Render(9600).Peak(), 1e-9);
  synth.engine.SetSidechainInput(noise.data(), noise.data());
  EXPECT_GT(synth.Render(9600).Peak(), 0.1);
  synth.engine.SetSidechainInput(silence.data(), silence.data());
  synth.Render(48000);
  EXPECT_LT(synth.Render(9600).Peak(), 1e-4);
}

TEST(ZarvineDSP, ShowsTheWaveFromItsCycleStarts) {
  TestEngine synth;
  synth.Set(kSlotRetrigger, 1);
  EXPECT_EQ(synth.engine.GetWaveformSyncPoints(), std::pair(-1.0, -1.0));
  synth.engine.trackWaveform = true;
  synth.On(69);
  synth.Render(4800);
  const auto [newest, older] = synth.engine.GetWaveformSyncPoints();
  EXPECT_GE(newest, 17);
  EXPECT_NEAR(older - newest, 48000 / 440.0, 0.01);
}

// ---- The audio thread

TEST(ZarvineDSP, NeitherNotesNorParametersAllocateInABlock) {
  TestEngine synth;
  ZarvineDSP& engine = synth.engine;
  double left[256], right[256];
  double* outputs[] = {left, right};
  synth.Set(kSlotUnison, 4);
  synth.Link(OwnModSource(kOwnLfo), kSlotCutoff, 0.5);
  synth.block.frames = 256;
  const AllocationCounter counter;
  for (int i = 0; i < 600; ++i) {
    const int key = 40 + i * 7 % 50;
    if (i == 200) engine.SetParam(kSlotArpOn, 1);
    if (i == 400) engine.SetParam(kSlotArpType, kArpPoly);
    engine.SetParam(kSlotWaveform, i / 20 % kWaveSample);
    engine.SetParam(kSlotFilterType, i / 50 % 4);
    engine.BeginBlock(synth.block);
    engine.ProcessMidiMsg(IMidiMsg::Make(IMidiMsg::kNoteOn, 0, key, 100, i % 256));
    if (i % 3) engine.ProcessMidiMsg(IMidiMsg::Make(IMidiMsg::kNoteOff, 0, key, 0, 255));
    engine.ProcessLfos();
    engine.ProcessBlock(outputs);
  }
  EXPECT_EQ(counter.Allocations(), 0);
  EXPECT_EQ(counter.Frees(), 0);
}

}  // namespace
}  // namespace zarvine
