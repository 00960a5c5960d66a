// Notes from a MIDI message to the voices of real engines.
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <random>
#include <thread>

#include "dsp/ScaleSnap.h"
#include "framework/core/UiLoop.h"
#include "plugin/BulkUpdate.h"
#include "plugin/Capture.h"
#include "plugin/HeldKeys.h"
#include "plugin/PlayedInstrument.h"
#include "plugin/RecordedMidi.h"

namespace zarvine {
namespace {

using iplug::IMidiMsg;

class NoteInput : public PlayedInstrument {};

TEST_F(NoteInput, ThePedalIsDownFrom64) {
  host.Render(256);
  for (const auto& [value, heldVoices] : {std::pair(63, 0), {64, 1}}) {
    Play(IMidiMsg::kController, 64, value);
    On(60);
    host.Render(256);
    Off(60);
    host.Render(256);
    EXPECT_EQ(HeldVoices(), heldVoices) << value;
  }
  Play(IMidiMsg::kController, 64, 0);
  host.Render(256);
  EXPECT_EQ(HeldVoices(), 0);
}

TEST_F(NoteInput, ResettingControllersLiftsThePedal) {
  host.Render(256);
  Play(IMidiMsg::kController, 64, 127);
  On(60);
  host.Render(256);
  Off(60);
  host.Render(256);
  ASSERT_EQ(HeldVoices(), 1);
  Play(IMidiMsg::kController, 121, 0);
  host.Render(256);
  EXPECT_EQ(HeldVoices(), 0);
}

// "All notes off" lets them ring.
TEST_F(NoteInput, AllSoundOffEndsReleases) {
  for (const bool arpeggiates : {false, true}) {
    Set(0, kSlotRelease, 10000);
    Set(0, kSlotArpOn, arpeggiates);
    host.Render(256);
    for (const int controller : {123, 120}) {
      for (int key : {60, 64}) On(key);
      host.Render(24000);
      Off(60);
      Play(IMidiMsg::kController, controller, 0);
      const double level = host.Render(24000).Rms(0, 12000);
      EXPECT_EQ(level > 1e-3, controller == 123) << controller << ", arpeggiator " << arpeggiates;
    }
  }
}

TEST_F(NoteInput, MessagesWaitForTheEnginesInTheirOrder) {
  On(60);
  host.Render(256);
  EXPECT_EQ(HeldVoices(), 1);
  std::unique_lock lock(synth.engineMutex);
  OnOtherThread([&] {
    Off(60, 200);
    On(64, 210);
    host.Render(256);
    Off(64, 10);  // of the next block; it must not overtake its note's start
    On(67, 20);
  });
  lock.unlock();
  host.Render(256);
  EXPECT_EQ(HeldVoices(), 1);
  EXPECT_TRUE(synth.heldKeys.IsSounding(0, 67));
  Off(67);
  host.Render(256);
  EXPECT_EQ(HeldVoices(), 0);
}

TEST_F(NoteInput, AWheelComesBackAfterABlockThatWasLeftOut) {
  Play(IMidiMsg::kController, 1, 127, 0, 200);
  std::unique_lock lock(synth.engineMutex);
  OnOtherThread([&] { host.Render(256); });
  lock.unlock();
  Play(IMidiMsg::kController, 1, 0, 0, 10);
  host.Render(256);
  EXPECT_EQ(synth.engines[0].modulation.modWheel, 0);
}

TEST_F(NoteInput, AnEditorsReleaseComesAfterANoteThatWaitsForItsFrame) {
  synth.SetHold(true);
  On(60, 200);
  Off(60, 210);
  synth.SetHold(false);
  host.Render(256);
  EXPECT_EQ(HeldVoices(), 0);
}

TEST_F(NoteInput, TheEditorChangesHowKeysPlayWhileTheySound) {
  std::atomic<bool> done{false};
  std::thread audio([&] {
    std::mt19937 random(1);
    for (int i = 0; i < 500; ++i) {
      host.Note(48 + int(random() % 24), 100, random() % 64, 1 + random() % 400);
      host.Render(64, 64);
    }
    host.Render(512, 64);
    done = true;
  });
  for (int i = 0; !done; ++i) {
    synth.SetHold(i & 1);
    synth.SetOneKeyFlip(i & 2);
    synth.RestoreChord({0, i % 12}, i & 4);
    synth.SetRecordTrackMask(i % 3 - 1);
    for (RecordedMidiEvent event; synth.recordedMidi.Read(event);) continue;
    for (int key = 0; key < kKeys; ++key) synth.heldKeys.litKeys[key];
    std::this_thread::sleep_for(std::chrono::microseconds(100));  // far faster than anybody clicks
  }
  audio.join();
  synth.SetHold(false);
  host.Render(64, 64);
  EXPECT_FALSE(synth.heldKeys.Any());
  EXPECT_EQ(HeldVoices(), 0);
  EXPECT_EQ(host.BlockWork().allocations + host.BlockWork().frees, 0);
}

TEST_F(NoteInput, WhileASoundIsLoadedNotesOnlyEnd) {
  On(60);
  {
    const BulkUpdate bulk(synth.bulkUpdateActive);
    On(64);
    Off(60);
  }
  host.Render(256);
  EXPECT_FALSE(synth.heldKeys.Any());
  EXPECT_EQ(HeldVoices(), 0);
}

TEST_F(NoteInput, HeldKeysPlayOnWithALoadedSound) {
  synth.RestoreChord({0, 4, 7}, true);
  for (const int slot : {kSlotLegato, kSlotArpOn, kSlotOscOn}) {
    SCOPED_TRACE(slot);
    Set(1, kSlotOscOn, 1);
    Set(1, slot, 1);
    std::vector<uint8_t> state;
    ASSERT_TRUE(synth.HostSaveState(state));
    Set(1, slot, 0);
    On(60);
    host.Render(4800);
    ASSERT_TRUE(synth.HostLoadState(state.data(), state.size()));
    host.Render(4800);
    EXPECT_TRUE(synth.heldKeys.IsBalanced());
    EXPECT_TRUE(synth.engines[1].notes.held[60]);
    EXPECT_EQ(synth.engines[1].notes.held[64], slot != kSlotLegato);
    EXPECT_TRUE(synth.engines[1].AreVoicesActive());
    Off(60);
    host.Render(48000);
    EXPECT_EQ(synth.SoundingVoices(), 0);
    Set(1, slot, 0);
  }
}

class PedalInput : public NoteInput {
 protected:
  void MovePedal(bool down) { Play(IMidiMsg::kController, 64, down ? 127 : 0); }
  int VoicesAfterAKey() {
    On(60);
    host.Render(256);
    Off(60);
    host.Render(256);
    return HeldVoices();
  }
  void LoadAnotherSound() {
    std::vector<uint8_t> state;
    ASSERT_TRUE(synth.HostSaveState(state));
    ASSERT_TRUE(synth.HostLoadState(state.data(), state.size()));
  }
};

TEST_F(PedalInput, AFootStaysDownWhileSoundsCome) {
  const std::function<void()> changes[] = {[&] { LoadAnotherSound(); },
                                           [&] { synth.ResetToInitPreset(); },
                                           [&] {
                                             const BulkUpdate bulk(synth.bulkUpdateActive);
                                             MovePedal(true);  // while one is loaded
                                           }};
  for (const auto& change : changes) {
    MovePedal(&change != &changes[2]);
    host.Render(256);
    change();
    EXPECT_EQ(VoicesAfterAKey(), 1);
    MovePedal(false);
    host.Render(256);
    EXPECT_EQ(HeldVoices(), 0);
  }
}

TEST_F(PedalInput, WhatIsLetGoJustBeforeASoundComesIsNotHeldInIt) {
  MovePedal(true);
  Play(IMidiMsg::kPitchBend, 127, 127, 3);
  On(64);
  host.Render(256);
  MovePedal(false);
  Play(IMidiMsg::kPitchBend, 0, 64, 3);
  Off(64, 100);  // in the block that doesn't come any more
  LoadAnotherSound();
  EXPECT_EQ(VoicesAfterAKey(), 0);
  EXPECT_EQ(synth.engines[0].channels[3].pitchBend, 0);

  MovePedal(true);
  host.Render(256);
  std::unique_lock lock(synth.engineMutex);
  OnOtherThread([&] { MovePedal(false); });
  lock.unlock();
  LoadAnotherSound();
  EXPECT_EQ(VoicesAfterAKey(), 0);
}

// A host says nothing of what happens while a plug-in is off; the program's inputs do.
TEST_F(PedalInput, ItStaysDownWhenTheProgramsSoundStartsAgain) {
  for (const auto kind : {iplug::Deliverable::Vst3, iplug::Deliverable::Standalone}) {
    TestHost other(kind);
    Zarvine& played = other.Make<Zarvine>();
    other.Midi(IMidiMsg::Make(IMidiMsg::kController, 0, 64, 127));
    other.Render(256);
    played.HostReset(44100, 256, 2, 2);
    other.Note(60, 100, 0, 256);
    other.Render(512);
    const bool holds = played.engines[0].ActiveVoices()[0].key >= 0;
    EXPECT_EQ(holds, kind == iplug::Deliverable::Standalone);
    EXPECT_EQ(played.heldKeys.IsPedalDown(), holds);
  }
}

TEST_F(NoteInput, ALegatoVoiceGlidesOnWhenAKeyTakesThePlaceOfAnother) {
  Set(0, kSlotLegato, 1);
  Set(0, kSlotRelease, 5000);
  synth.SetHold(true);
  synth.SetOneKeyFlip(true);
  for (int key : {60, 67, 64}) {
    On(key);
    host.Render(256);
    EXPECT_EQ(HeldVoices(), 1);
    EXPECT_EQ(synth.SoundingVoices(), 1) << "the old note ended before the new one began";
  }
}

TEST_F(NoteInput, WheelsMoveTheOscillatorsThatArePlayed) {
  synth.heldKeys.SetFocus(0b11);
  Play(IMidiMsg::kController, 1, 127);
  Play(IMidiMsg::kPitchBend, 0, 96);
  Play(IMidiMsg::kPitchBend, 0, 0, 1);  // only that channel's notes
  EXPECT_EQ(synth.engines[1].modulation.modWheel, 1);
  EXPECT_EQ(synth.engines[1].modulation.pitchBend, 0.5);
  EXPECT_EQ(synth.engines[2].modulation.modWheel, 0);
  EXPECT_EQ(synth.engines[2].modulation.pitchBend, 0);
  synth.heldKeys.SetFocus(0b100);
  Play(IMidiMsg::kPitchBend, 0, 65);  // cheap wheels rest a little off
  EXPECT_NEAR(synth.engines[1].modulation.pitchBend, 0, 0.02) << "it comes back everywhere";
}

TEST_F(NoteInput, TheArrangementsEditorReadsWhatIsRecorded) {
  synth.SetRecordTrackMask(0b101, 0b1);
  synth.SetSequencerPlaying(false, 7);
  Play(IMidiMsg::kNoteOn, 60, 100, 3, 40);
  host.Render(256);
  RecordedMidiEvent event;
  ASSERT_TRUE(synth.recordedMidi.Read(event));
  EXPECT_EQ(event.message.status, 0x93);
  EXPECT_EQ(event.message.data1, 60);
  EXPECT_EQ(event.beat, 7);
  EXPECT_EQ(event.trackMask, 1);
  EXPECT_FALSE(event.playing);
  EXPECT_FALSE(synth.recordedMidi.Read(event));

  // Wheels only while it runs.
  synth.recordedMidi.armedTracks = 0x100;
  Play(IMidiMsg::kController, 1, 20);
  EXPECT_FALSE(synth.recordedMidi.Read(event));
  synth.SetSequencerPlaying(true, 8 - 256 / 24000.0);
  host.Render(256);
  Play(IMidiMsg::kController, 1, 20, 0, 240);
  ASSERT_TRUE(synth.recordedMidi.Read(event));
  EXPECT_EQ(event.trackMask, 0x100);
  EXPECT_NEAR(event.beat, 8.01, 1e-9);  // 120 BPM
  EXPECT_TRUE(event.playing);

  // The end of record mode voids what nobody has read.
  host.Render(256);
  On(62);
  synth.SetRecordTrackMask(-1);
  EXPECT_FALSE(synth.recordedMidi.Read(event));
  synth.SetRecordTrackMask(1);
  On(64);
  ASSERT_TRUE(synth.recordedMidi.Read(event));
  EXPECT_EQ(event.message.data1, 64);
}

TEST_F(NoteInput, MoreVoicesPlayTheNotesThatHadNone) {
  const auto setPolyphony = [&](int voices) {
    synth.HostSetParameter(kParamPolyphony, synth.GetParam(kParamPolyphony)->Normalize(voices));
  };
  setPolyphony(2);
  synth.SetScale(0, 1);
  for (int key : {61, 64, 67}) On(key);
  host.Render(256);
  EXPECT_EQ(HeldVoices(), 2);
  setPolyphony(4);
  host.Render(256);
  EXPECT_EQ(HeldVoices(), 3);
  for (int key : {61, 64, 67}) Off(key);
  host.Render(256);
  EXPECT_EQ(HeldVoices(), 0);
}

TEST_F(NoteInput, AMicrophoneIsHeardOnlyWhileItIsEnabled) {
  std::vector<float> sound(20000), left(20000), right(20000);
  for (size_t i = 0; i < sound.size(); ++i) sound[i] = float(i);
  synth.capture.micEnabled = false;
  synth.PushMicInput(sound.data(), sound.data(), 20000);
  synth.capture.mic.PopStereo(left.data(), right.data(), 1);
  EXPECT_EQ(left[0], 0);
  synth.capture.micEnabled = true;
  synth.PushMicInput(nullptr, sound.data(), 20000);
  synth.capture.mic.PopStereo(left.data(), right.data(), 20000);
  EXPECT_EQ(left[0], 0);
  EXPECT_EQ(right[0], 20000 - 16384);  // the newest
  EXPECT_EQ(right[16383], 19999);
  EXPECT_EQ(right[16384], 0);
}

}  // namespace
}  // namespace zarvine
