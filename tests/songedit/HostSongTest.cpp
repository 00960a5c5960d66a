// What a host plays is its song, whatever somebody has open in the window.
#include <algorithm>
#include <functional>
#include <string>

#include "engine/ZarvineDSP.h"
#include "persistence/PanelState.h"
#include "plugin/HeldKeys.h"
#include "plugin/Metronome.h"
#include "plugin/RecordedMidi.h"
#include "plugin/Transport.h"
#include "songedit/EditedArrangement.h"

namespace zarvine {
namespace {

using iplug::IMidiMsg;

constexpr int kBeat = 24'000;  // frames at 120 BPM

class HostSongTest : public EditedArrangement {
 protected:
  HostSongTest() {
    synth.metronome.preCountEnabled = false;
    for (int o = 0; o < 2; ++o) {
      const auto set = [&](int slot, double plain) {
        synth.PasteParam(ParamIndex::Block(o, slot), plain);
      };
      set(kSlotOscOn, 1);
      set(kSlotRetrigger, 1);  // else phases are free
      set(kSlotOctave, o);
    }
  }

  void Roll(bool plays) { host.time = iplug::HostTime{.beatPosition = 0, .playing = plays}; }
  void Wheel(uint8_t bend, double beat) {
    host.Midi(IMidiMsg::Make(IMidiMsg::kPitchBend, 0, 0, bend), int64_t(beat * kBeat));
  }
  Sound PlaySong() {
    Roll(true);
    host.Note(48, 100, 0, kBeat);
    host.Midi(IMidiMsg::Make(IMidiMsg::kController, 0, 64, 127), kBeat / 2);
    host.Midi(IMidiMsg::Make(IMidiMsg::kController, 0, 64, 0), 2 * kBeat);
    Wheel(100, 0.5);
    Wheel(64, 1);
    Sound sound = host.Render(3 * kBeat);
    edit.Idle();
    Roll(false);
    host.Render(4 * kBeat);  // it fades
    return sound;
  }
  bool HearsBoth() {  // the second oscillator has a track that isn't selected
    host.Note(48, 100, 0, kBeat / 4);
    host.Render(kBeat / 8);
    const bool both = synth.heldKeys.IsSounding(0, 48) && synth.heldKeys.IsSounding(1, 48);
    host.Render(kBeat);
    for (int tick = 0; tick < 5; ++tick) edit.Idle();  // steps wait for the rest of their chord
    for (SeqItem& item : Items(0)) item.notes.clear();
    return both;
  }
  size_t CountNotes() {
    size_t notes = 0;
    for (const SeqItem& item : Items(0)) notes += item.notes.size();
    return notes;
  }
};

TEST_F(HostSongTest, SoundsTheSameWhateverIsOpen) {
  const Sound expected = PlaySong();
  ASSERT_GT(expected.Rms(0), 0.01);
  const std::pair<std::string, std::function<void()>> cases[] = {
      {"the arrangement",
       [&] {
         edit.SetVisible(true);
         edit.SelectTrack(0, false, false);
       }},
      {"an empty clip", [&] { edit.PlaceMidiItem(0, 0); }},
      {"its notes", [&] { ASSERT_TRUE(edit.OpenNoteEditor(0, 0)); }},
      {"steps", [&] { edit.recorder.ToggleStepRecording(); }},
      {"an oscillator in focus",
       [&] {
         edit.SetVisible(false);
         synth.panels.focusedOscillator = 1;
         synth.UpdateFocusGroup();
       }},
  };
  for (const auto& [name, open] : cases) {
    open();
    const Sound heard = PlaySong();
    for (size_t i = 0; i < expected.channels[0].size(); ++i) {
      ASSERT_NEAR(heard.channels[0][i], expected.channels[0][i], 1e-6) << name << ", frame " << i;
    }
    EXPECT_EQ(CountNotes(), 0u) << name;
    EXPECT_FALSE(HearsBoth()) << name << ": somebody plays while the host stands";
  }
}

TEST_F(HostSongTest, KeysPlayAllWhileNobodySeesWhatWasChosen) {
  edit.SetVisible(true);
  edit.SelectTrack(0, false, false);
  EXPECT_FALSE(HearsBoth());
  synth.heldKeys.unseen = true;
  EXPECT_TRUE(HearsBoth());
  synth.heldKeys.unseen = false;
  EXPECT_FALSE(HearsBoth());
}

TEST_F(HostSongTest, HoldIsForKeysAlone) {
  const Sound expected = PlaySong();
  synth.SetHold(true);
  const Sound heard = PlaySong();
  for (size_t i = 0; i < expected.channels[0].size(); ++i) {
    ASSERT_NEAR(heard.channels[0][i], expected.channels[0][i], 1e-6) << i;
  }
  Roll(true);
  host.Note(48, 100);
  host.Render(kBeat);
  Roll(false);
  host.Midi(IMidiMsg::Make(IMidiMsg::kNoteOff, 0, 48, 0));
  host.Render(kBeat);
  EXPECT_FALSE(synth.heldKeys.Any()) << "a note ends after the song has stopped";
  host.Note(48, 100, 0, kBeat / 4);
  host.Render(kBeat);
  EXPECT_TRUE(synth.heldKeys.Any());
}

TEST_F(HostSongTest, ItsLongNotesGoOnWhenHoldAndChordsEnd) {
  Roll(true);
  host.Note(48, 100);
  host.Render(kBeat);
  synth.RestoreChord({0, 4}, true);
  synth.SetHold(true);
  synth.SetHold(false);
  synth.SetChordPlayback(false);
  host.Render(kBeat);
  EXPECT_TRUE(synth.heldKeys.IsSounding(0, 48));
  host.Midi(IMidiMsg::Make(IMidiMsg::kController, 0, 123, 0));
  host.Render(kBeat);
  EXPECT_FALSE(synth.heldKeys.Any());
}

TEST_F(HostSongTest, ItsLongNotesGoOnUnderKeysInTheWindow) {
  const auto click = [&](int key) {
    synth.SendMidiMsgFromUI(IMidiMsg::Make(IMidiMsg::kNoteOn, 0, key, 100));
    host.Render(kBeat / 8);
  };
  Roll(true);
  host.Note(48, 100);
  host.Render(kBeat);
  click(60);
  synth.SetOneKeyFlip(true);
  synth.SetHold(true);
  click(62);
  click(64);
  EXPECT_FALSE(synth.heldKeys.IsSounding(0, 62));
  EXPECT_TRUE(synth.heldKeys.IsSounding(0, 64));
  synth.panels.focusedOscillator = 1;
  synth.UpdateFocusGroup();
  EXPECT_FALSE(synth.heldKeys.IsSounding(0, 64)) << "keys end on the others";
  iplug::ByteChunk state;
  ASSERT_TRUE(synth.SerializeState(state));
  synth.UnserializeState(state, 0);
  synth.SetHold(true);
  synth.SetHold(false);
  EXPECT_EQ(synth.heldKeys.Keys().size(), 1u);
  for (int o : {0, 1}) EXPECT_TRUE(synth.heldKeys.IsSounding(o, 48)) << o;
}

// A host hands on what somebody plays on a keyboard like its song.
TEST_F(HostSongTest, AChordIsRecordedWhileItPlays) {
  Roll(true);
  synth.StartChordRecording();
  for (int key : {60, 64, 67}) host.Note(key, 100, 0, kBeat / 4);
  host.Render(kBeat);
  synth.StopChordRecording();
  EXPECT_EQ(synth.heldKeys.Chord(), (std::vector{0, 4, 7}));
  EXPECT_FALSE(synth.heldKeys.Any());
}

TEST_F(HostSongTest, KeysInTheWindowAreHeldWhileItPlays) {
  synth.SetHold(true);
  Roll(true);
  synth.SendMidiMsgFromUI(IMidiMsg::Make(IMidiMsg::kNoteOn, 0, 60, 100));
  host.Note(48, 100, 0, kBeat / 4);
  host.Render(kBeat / 8);
  synth.SendMidiMsgFromUI(IMidiMsg::Make(IMidiMsg::kNoteOff, 0, 60, 0));
  host.Render(kBeat);
  EXPECT_TRUE(synth.heldKeys.IsSounding(0, 60));
  EXPECT_FALSE(synth.heldKeys.IsSounding(0, 48));
}

TEST_F(HostSongTest, WhatItLeavesBehindEndsForAll) {
  const Sound expected = PlaySong();
  edit.SetVisible(true);
  edit.SelectTrack(0, false, false);
  Roll(true);
  Wheel(127, 0);
  host.Note(48, 100);
  host.Render(kBeat);
  Roll(false);
  host.Midi(IMidiMsg::Make(IMidiMsg::kController, 0, 123, 0));
  Wheel(64, 0);
  host.Render(kBeat);
  EXPECT_FALSE(synth.heldKeys.Any());
  edit.SetVisible(false);
  const Sound after = PlaySong();
  for (size_t i = 0; i < expected.channels[0].size(); ++i) {
    ASSERT_NEAR(after.channels[0][i], expected.channels[0][i], 1e-6) << i;
  }
}

TEST_F(HostSongTest, NothingRecordsWithoutAWindow) {
  edit.SetVisible(true);
  for (const bool isPlayed : {false, true}) {
    if (isPlayed) edit.transport.StartPlayback();
    edit.ToggleArm(0);
    edit.ToggleArm(kMicTrack);
    host.Render(kBeat);
    ASSERT_TRUE(edit.recording);
    edit.LeaveWindow();
    host.Render(kBeat);
    EXPECT_FALSE(edit.recording || synth.recordedMidi.recording || synth.recordedMidi.armedTracks);
    EXPECT_FALSE(edit.IsArmed(0) || synth.transport.micTrackArmed);
    EXPECT_EQ(synth.transport.playing, isPlayed) << "what PLAY has started goes on";
  }
  EXPECT_EQ(host.Render(4 * kBeat).Peak(0), 0) << "no metronome";
}

TEST_F(HostSongTest, AnArmedTrackRecordsTheWheelWhileTheHostPlays) {
  edit.SetVisible(true);
  Add(0, 0, 4);
  Roll(true);
  edit.transport.StartPlayback();
  edit.ToggleArm(kGlobalTrack);
  Wheel(100, 0.25);
  host.Render(kBeat);
  edit.Idle();
  const auto& lanes = edit.tracks[kGlobalTrack].lanes;
  const auto bends = [](const AutomationLane& lane) {
    return lane.target == kPitchBendTarget && !lane.points.empty();
  };
  EXPECT_TRUE(std::any_of(lanes.begin(), lanes.end(), bends));
}

// Or a lane would hold them there from then on.
TEST_F(HostSongTest, WheelsThatAHostOnlyTellsAreNotRecorded) {
  edit.SetVisible(true);
  edit.ToggleArm(0);
  Roll(true);
  Wheel(64, 0);
  host.Midi(IMidiMsg::Make(IMidiMsg::kController, 0, 1, 0));
  host.Render(kBeat);
  edit.Idle();
  EXPECT_TRUE(edit.tracks[0].lanes.empty());
  Wheel(100, 0);
  Wheel(64, 0.5);
  host.Render(kBeat);
  edit.Idle();
  ASSERT_EQ(edit.tracks[0].lanes.size(), 1u);
  EXPECT_EQ(edit.tracks[0].lanes[0].ValueAt(2), 0.5f);
  host.Render(kBeat);
  edit.Idle();
  const std::vector<AutomationPoint> points = edit.tracks[0].lanes[0].points;
  for (int channel = 0; channel < 16; ++channel) {
    host.Midi(IMidiMsg::Make(IMidiMsg::kPitchBend, channel, 0, 64));
  }
  host.Render(kBeat);
  edit.Idle();
  EXPECT_EQ(edit.tracks[0].lanes[0].points, points);
}

TEST_F(HostSongTest, KeysThatAreHeldAsARecordingBeginsBelongToIt) {
  edit.SetVisible(true);
  for (const bool plays : {false, true}) {
    Roll(plays);
    host.Note(60, 100, 0, 3 * kBeat);
    host.Render(kBeat);
    edit.ToggleArm(0);
    host.Render(3 * kBeat);
    edit.Idle();
    edit.transport.StopPlayback();
    edit.ToggleArm(0);
    edit.transport.StopPlayback();
    ASSERT_EQ(CountNotes(), 1u) << plays;
    EXPECT_NEAR(Items(0)[0].notes[0].length, 2, 0.1) << plays;
    Items(0).clear();
    edit.Edited();
    edit.transport.SeekTo(0);
  }
}

TEST_F(HostSongTest, AnExportHasNoMetronomeAndIsNotRecorded) {
  edit.SetVisible(true);
  edit.ToggleArm(0);
  Roll(true);
  EXPECT_GT(host.Render(4 * kBeat).Peak(0), 0.01);
  host.Render(kBeat / 4);  // a click ends
  synth.SetHostWaits(true);
  EXPECT_EQ(host.Render(4 * kBeat).Peak(0), 0);
  EXPECT_TRUE(HearsBoth());
  synth.SetHostWaits(false);
  edit.Idle();
  edit.recorder.StopRecording();
  EXPECT_EQ(CountNotes(), 0u);
}

TEST_F(HostSongTest, OnlyAnArrangementThatHoldsSomethingLeadsTheBeat) {
  const auto beatAt = [&](double beat) {
    host.time = iplug::HostTime{.tempo = 90, .beatPosition = beat, .playing = true};
    host.Render(256);
    return synth.engines[0].beatPosition;
  };
  edit.transport.StartPlayback();
  EXPECT_NEAR(beatAt(17.25), 17.25, 0.01);
  Add(0, 0, 4);
  EXPECT_LT(beatAt(17.25), 1);
}

}  // namespace
}  // namespace zarvine
