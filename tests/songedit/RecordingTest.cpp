#include <cmath>
#include <functional>

#include "engine/ZarvineDSP.h"
#include "persistence/History.h"
#include "persistence/PanelState.h"
#include "plugin/Capture.h"
#include "plugin/HeldKeys.h"
#include "plugin/Metronome.h"
#include "plugin/Transport.h"
#include "plugin/arrangement/PlaybackSchedule.h"
#include "songedit/EditedArrangement.h"
#include "support/FakeClock.h"
#include "support/UserFolder.h"

namespace zarvine {
namespace {

constexpr int kBeat = 24'000;  // frames at 120 BPM
constexpr float kFrame = 1.0f / kBeat;
constexpr int kTick = 960;  // frames between two ticks of an editor

class RecordingTest : public EditedArrangement {
 protected:
  RecordingTest() {
    edit.SetVisible(true);
    synth.metronome.enabled = synth.metronome.preCountEnabled = false;
    edit.snapBeats = 0;
    edit.transport.SetLoop(0, 8);
  }

  void Arm(int track, bool on = true) {
    synth.panels.trackRecordArm[size_t(track)] = on;
    edit.recorder.UpdateRecordingState();
  }
  void Play(double beats) { Hear(beats); }
  std::vector<double> Hear(double beats) {  // with the ticks of an editor
    std::vector<double> sound;
    for (int left = int(std::lround(beats * kBeat)); left > 0; left -= kTick) {
      const Sound part = host.Render(std::min(left, kTick));
      sound.insert(sound.end(), part.channels[0].begin(), part.channels[0].end());
      edit.Idle();
    }
    return sound;
  }
  void Key(int key, double beat, double length) {  // from now
    host.Note(key, 90, int64_t(std::lround(beat * kBeat)), int64_t(std::lround(length * kBeat)));
  }
  int StepCount() const { return int(synth.history.UndoStack().size()); }
};

TEST_F(RecordingTest, WhatIsPlayedIsRecordedToTheFrameAndIsOneStep) {
  const int before = StepCount();
  Arm(0);
  EXPECT_TRUE(edit.playing);
  Key(60, 1.2345, 0.5);
  Key(64, 2.5, 0.003);  // hardly touched
  Key(67, 7.5, 1.5);    // held over the end of the loop
  Play(10);
  edit.transport.StopPlayback();
  Arm(0, false);
  ASSERT_EQ(Items(0).size(), 1u);
  const SeqItem& item = Items(0)[0];
  ASSERT_EQ(item.notes.size(), 3u);
  EXPECT_NEAR(item.start + item.notes[0].start, 1.2345f, kFrame);
  EXPECT_NEAR(item.notes[0].length, 0.5f, kFrame);
  EXPECT_EQ(item.notes[0].velocity, 90);
  EXPECT_NEAR(item.notes[1].length, 0.01f, kFrame);
  EXPECT_NEAR(item.start + item.notes[2].start + item.notes[2].length, 8, kFrame);
  EXPECT_EQ(StepCount(), before + 1);
  ExpectStored();
  EXPECT_TRUE(Undo());
  EXPECT_TRUE(Items(0).empty());
}

TEST_F(RecordingTest, WhatWasPlayedSoFarIsInWhatIsSavedMeanwhile) {
  FakeClock clock;
  TestHost other;
  Zarvine& again = other.Make<Zarvine>();
  const auto savedNotes = [&] {
    clock.Advance(1000 * kMillisecond);
    edit.Idle();
    std::vector<uint8_t> state;
    synth.HostSaveState(state);
    again.HostLoadState(state.data(), state.size());
    size_t notes = 0;
    for (const SeqItem& item : again.project.tracks[0].items) notes += item.notes.size();
    return notes;
  };
  Arm(0);
  Key(60, 1, 0.5);
  Key(64, 2, 0.5);
  Play(3);
  EXPECT_TRUE(synth.project.tracks[0].items.empty()) << "or it would sound again";
  EXPECT_EQ(savedNotes(), 2u);
  synth.SetTempo(100);
  EXPECT_EQ(savedNotes(), 2u);
  edit.transport.StopPlayback();
  Arm(0, false);
  EXPECT_EQ(savedNotes(), 2u);
  EXPECT_TRUE(Undo());
  EXPECT_EQ(savedNotes(), 0u);

  Arm(0);
  Key(60, 1, 0.5);
  Play(2);
  EXPECT_EQ(savedNotes(), 1u);
  synth.SubmitProject({}, 0);  // as a host does that restores another one
  EXPECT_EQ(savedNotes(), 0u);
}

TEST_F(RecordingTest, NotesSnapAndTheNextRoundAddsToTheItem) {
  edit.snapBeats = 0.25f;
  Arm(1);
  Key(60, 1.05, 0.1);
  Key(62, 7.95, 0.2);  // belongs to the start of the loop
  Key(64, 8 + 2.1, 0.3);
  Play(12);
  edit.recorder.StopRecording();
  std::vector<std::pair<float, float>> notes;
  for (const SeqItem& item : Items(1)) {
    for (const SeqNote& note : item.notes) notes.push_back({item.start + note.start, note.length});
  }
  std::sort(notes.begin(), notes.end());
  ASSERT_EQ(notes.size(), 3u);
  EXPECT_EQ(notes[0], (std::pair<float, float>{0, 0.25f}));
  EXPECT_EQ(notes[1], (std::pair<float, float>{1, 0.25f}));
  EXPECT_EQ(notes[2], (std::pair<float, float>{2, 0.25f}));
}

TEST_F(RecordingTest, EachStrokeOfARepeatedKeyIsHeard) {
  constexpr int kStraight = 0, kTriplet = 2, kStrokes = 12;
  const struct {
    float snap;
    int kind;
    double swing;
  } cases[] = {{0.25f, kStraight, 50}, {1 / 3.0f, kTriplet, 0}};
  for (const auto& [snap, kind, swing] : cases) {
    Items(0).clear();
    edit.Edited();
    synth.HostSetParameter(kParamMasterSwing, swing / 100);
    edit.snapBeats = snap;
    edit.snapKind = kind;
    Arm(0);
    for (int k = 0; k < kStrokes; ++k) Key(60, k * snap + 0.05, 0.1);
    Play(6);
    edit.transport.StopPlayback();
    Arm(0, false);
    const std::vector<NoteSpan> notes = BuildPlaybackSchedule(synth.project).notes;
    ASSERT_EQ(notes.size(), size_t(kStrokes));
    for (size_t i = 1; i < notes.size(); ++i) EXPECT_LE(notes[i - 1].end, notes[i].start) << i;
  }
}

// Before it the region has played, or the loop itself.
TEST_F(RecordingTest, AnEarlyKeyBelongsToTheFirstBeatOfTheLoop) {
  edit.snapBeats = 0.25f;
  edit.transport.AddRegion(0, 8);
  for (const SeqRange loop : {SeqRange{4, 8}, SeqRange{2, 4}, SeqRange{8, 12}}) {
    for (const double early : {0.08, 0.005}) {  // by beats; the last one is read after the turn
      Items(0).clear();
      edit.Edited();
      edit.transport.SetLoop(loop.start, loop.end);
      edit.transport.PlayRegion(0);
      Arm(0);
      Key(60, 8 - early, 0.2);
      Key(62, 8 + loop.Length() - early, 0.2);
      Play(7);
      EXPECT_EQ(edit.activeRegion, 0);
      Play(loop.Length() + 3);
      EXPECT_EQ(edit.activeRegion, -1);
      edit.transport.StopPlayback();
      Arm(0, false);
      std::vector<float> starts;
      for (const SeqItem& item : Items(0)) {
        for (const SeqNote& note : item.notes) starts.push_back(item.start + note.start);
      }
      EXPECT_EQ(starts, std::vector<float>(2, loop.start)) << early;
    }
  }
}

TEST_F(RecordingTest, AnEarlyKeyBelongsThereWithoutASnapToo) {
  Arm(0);
  Key(60, 7.96, 1);
  Key(64, 8, 1);  // at the very frame
  Play(10);
  edit.transport.StopPlayback();
  const std::vector<NoteSpan> notes = BuildPlaybackSchedule(synth.project).notes;
  ASSERT_EQ(notes.size(), 2u);
  for (const NoteSpan& note : notes) {
    EXPECT_NEAR(note.start, 0, kFrame);
    EXPECT_NEAR(note.end, 1, kFrame);
  }
}

TEST_F(RecordingTest, ARoundIsRecordedToTheEndOfTheLoop) {
  Arm(0);
  Play(0.02);  // the loop ends between two ticks
  Key(60, 1, 0.5);
  Play(10);
  edit.recorder.StopRecording();
  ASSERT_EQ(Items(0).size(), 1u);
  EXPECT_EQ(Items(0)[0].start + Items(0)[0].length, 8);
}

TEST_F(RecordingTest, AMovedKnobAndAWheelWriteTheirLanesWithoutStacking) {
  Arm(0);
  host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kController, 0, 1, 127), kBeat);
  host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kPitchBend, 0, 0, 96), kBeat);
  synth.openProject = &edit;
  const int cutoff = ParamIndex::Block(0, kSlotCutoff);
  for (int round = 0; round < 3; ++round) {
    synth.BeginInformHostOfParamChangeFromUI(cutoff);
    for (int i = 0; i < 100; ++i) {
      synth.SendParameterValueFromUI(cutoff, float(i % 10) / 10);
      Play(0.04);
    }
    synth.EndInformHostOfParamChangeFromUI(cutoff);
    Play(4);
  }
  synth.openProject = nullptr;
  edit.transport.StopPlayback();
  const auto find = [&](int target) -> const AutomationLane* {
    for (const AutomationLane& lane : edit.tracks[0].lanes) {
      if (lane.target == target) return &lane;
    }
    return nullptr;
  };
  ASSERT_TRUE(find(cutoff) && find(kModWheelTarget) && find(kPitchBendTarget));
  EXPECT_LE(find(cutoff)->points.size(), 110u);
  EXPECT_EQ(find(kModWheelTarget)->ValueAt(2), 1);
  EXPECT_EQ(find(kPitchBendTarget)->ValueAt(2), 0.75f);
  ExpectStored();
}

TEST_F(RecordingTest, ASwitchIsPlayedWhereItWasSwitched) {
  synth.openProject = &edit;
  Arm(0);
  const int on = ParamIndex::Block(0, kSlotOscOn);
  for (const double value : {0, 1, 0}) {
    Play(2);
    synth.SendParameterValueFromUI(on, value);
  }
  Play(1);
  edit.recorder.StopRecording();
  synth.openProject = nullptr;
  ASSERT_EQ(edit.tracks[0].lanes.size(), 1u);
  const AutomationLane& lane = edit.tracks[0].lanes[0];
  std::vector<float> values;
  for (const float beat : {0.0f, 1.9f, 2.1f, 3.9f, 4.1f, 5.9f, 6.1f}) {
    values.push_back(lane.ValueAt(beat));
  }
  EXPECT_EQ(values, (std::vector<float>{1, 1, 0, 0, 1, 1, 0}));
}

TEST_F(RecordingTest, AWheelThatIsHeldStandsStill) {
  const auto bend = [this](double beat, int position) {
    const auto low = uint8_t(position & 127), high = uint8_t(position >> 7);
    host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kPitchBend, 0, low, high),
              int64_t(beat * kBeat));
  };
  bend(0, 0);
  Play(0.1);
  Arm(0);
  bend(1, 16383);
  bend(1.5, 8192);
  Play(3);
  edit.transport.StopPlayback();
  ASSERT_EQ(edit.tracks[0].lanes.size(), 1u);
  const AutomationLane& lane = edit.tracks[0].lanes[0];
  EXPECT_EQ(lane.ValueAt(0.9f), 0);
  EXPECT_NEAR(lane.ValueAt(1.4f), 1, 0.001f);
  EXPECT_EQ(lane.ValueAt(1.6f), 0.5f);
}

TEST_F(RecordingTest, AnOlderBendOfATrackStaysThere) {
  edit.tracks[0].lanes = {{kPitchBendTarget, "", {{0, 1}}, false}};
  edit.Edited();
  Arm(0);
  Arm(kGlobalTrack);
  host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kPitchBend, 0, 0, 32), kBeat);
  Play(2);
  edit.transport.StopPlayback();
  const AutomationLane& lane = edit.tracks[kGlobalTrack].lanes.back();
  ASSERT_EQ(lane.target, kPitchBendTarget);
  EXPECT_EQ(lane.ValueAt(0), 0.5f);
}

TEST_F(RecordingTest, AWheelThatIsBentAsATakeBeginsLeavesWhatLiesBefore) {
  host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kPitchBend, 0, 0, 96));
  host.Render(kTick);
  edit.transport.SeekTo(4);
  Arm(0);
  Play(1);
  host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kPitchBend, 0, 0, 64));
  Play(1);
  ASSERT_EQ(edit.tracks[0].lanes.size(), 1u);
  for (const auto& [beat, bend] : {std::pair{3.9f, 0.5f}, {4.1f, 0.75f}, {5.1f, 0.5f}}) {
    EXPECT_EQ(edit.tracks[0].lanes[0].ValueAt(beat), bend) << beat;
  }
}

TEST_F(RecordingTest, ABentWheelStaysInTheHandOverAnOlderTake) {
  edit.tracks[0].lanes = {{kPitchBendTarget, "", {{0, 1}, {4, 0.6f}, {8, 1}}, false}};
  edit.Edited();
  const AutomationLane older = edit.tracks[0].lanes[0];
  Arm(0);
  Play(1);
  for (const int position : {32, 0}) {
    host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kPitchBend, 0, 0, position));
    for (int part = 0; part < 20; ++part) {
      Play(0.1);
      ASSERT_EQ(synth.engines[0].modulation.pitchBend, position / 64.0 - 1) << part;
    }
  }
  edit.transport.StopPlayback();
  const AutomationLane& lane = edit.tracks[0].lanes[0];
  for (const float before : {0.0f, 0.9f}) {
    EXPECT_FLOAT_EQ(lane.ValueAt(before), older.ValueAt(before));
  }
  for (const float held : {1.1f, 2.9f}) EXPECT_EQ(lane.ValueAt(held), 0.25f);
  for (const float held : {3.1f, 4.9f}) EXPECT_EQ(lane.ValueAt(held), 0);
  EXPECT_EQ(lane.ValueAt(8), older.ValueAt(8));
}

TEST_F(RecordingTest, WhatTheGlobalTrackRecordsIsHeardOnAllOscillators) {
  edit.SelectTrack(0, false, false);
  edit.ToggleArm(kGlobalTrack);
  edit.transport.StartPlayback();
  host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kPitchBend, 0, 0, 96), kBeat / 2);
  Play(1);
  EXPECT_EQ(synth.engines[5].modulation.pitchBend, 0.5);
}

TEST_F(RecordingTest, ABendOnAnotherChannelIsHeardWhileItIsRecorded) {
  Arm(0);
  host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kPitchBend, 1, 0, 96), kBeat / 2);
  Play(1);
  EXPECT_EQ(synth.engines[0].modulation.pitchBend, 0.5);
}

TEST_F(RecordingTest, ABendOverTheEndOfALoopLeavesTheRestOfTheSong) {
  edit.transport.SetLoop(4, 8);
  Arm(0);
  for (int i = 0; i <= 20; ++i) {
    const int position = i < 20 ? 100 : 64;
    host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kPitchBend, 0, 0, position),
              int64_t((3.9 + 0.01 * i) * kBeat));
  }
  Play(5);
  edit.transport.StopPlayback();
  ASSERT_EQ(edit.tracks[0].lanes.size(), 1u);
  const AutomationLane& lane = edit.tracks[0].lanes[0];
  for (const float outside : {0.0f, 3.9f, 8.1f, 16.0f}) EXPECT_EQ(lane.ValueAt(outside), 0.5f);
  for (const float inside : {4.02f, 7.95f}) EXPECT_GT(lane.ValueAt(inside), 0.7f);
}

TEST_F(RecordingTest, ASecondTakeOfASwitchHoldsUntilTheNextLeap) {
  synth.openProject = &edit;
  const int on = ParamIndex::Block(0, kSlotOscOn);
  const auto record = [&](const std::vector<double>& pauses) {
    Arm(0);
    for (const double pause : pauses) {
      Play(pause);
      synth.SendParameterValueFromUI(on, synth.ParamValue(on) < 0.5);
    }
    edit.transport.StopPlayback();
    Arm(0, false);
  };
  record({1, 5});  // off, on
  record({3});     // on
  synth.openProject = nullptr;
  for (const float beat : {3.1f, 5.0f, 5.9f, 6.1f}) {
    EXPECT_EQ(edit.tracks[0].lanes[0].ValueAt(beat), 1) << beat;
  }
}

TEST_F(RecordingTest, CountsInAndTakesTheFirstNoteFromTheStart) {
  synth.metronome.preCountEnabled = true;
  edit.SelectTrack(2, false, false);
  edit.recorder.PressRecord();
  EXPECT_TRUE(edit.preCountPending);
  Key(60, 3.95, 1.05);  // a little early
  Play(6);
  EXPECT_TRUE(edit.recording);
  edit.recorder.PressRecord();
  EXPECT_FALSE(edit.recording);
  ASSERT_EQ(Items(2).size(), 1u);
  ASSERT_EQ(Items(2)[0].notes.size(), 1u);
  EXPECT_EQ(Items(2)[0].start + Items(2)[0].notes[0].start, 0);
  EXPECT_NEAR(Items(2)[0].notes[0].length, 1, 0.06f);
}

TEST_F(RecordingTest, AKnobThatIsTurnedOverACountInStaysInTime) {
  synth.openProject = &edit;
  synth.metronome.preCountEnabled = true;
  edit.transport.SeekTo(2);
  synth.panels.trackRecordArm[0] = true;
  edit.recorder.PressRecord();
  synth.BeginInformHostOfParamChangeFromUI(kSlotCutoff);
  for (int i = 0; i < 60; ++i) {
    synth.SendParameterValueFromUI(kSlotCutoff, i / 60.0);
    Play(0.1);
  }
  const double value = synth.GetParam(kSlotCutoff)->Normalized();
  const auto now = float(synth.transport.position);
  synth.EndInformHostOfParamChangeFromUI(kSlotCutoff);
  edit.transport.StopPlayback();
  synth.openProject = nullptr;
  ASSERT_EQ(edit.tracks[0].lanes.size(), 1u);
  EXPECT_NEAR(edit.tracks[0].lanes[0].ValueAt(now), value, 0.02);
  EXPECT_NEAR(edit.tracks[0].lanes[0].ValueAt(now - 1), value - 1 / 6.0, 0.04);
}

TEST_F(RecordingTest, ArmedTracksGoOnWithoutTheArrangementOnScreen) {
  Arm(0);
  Key(62, 0.5, 1);  // held meanwhile
  Play(1);
  edit.SetVisible(false);
  Key(60, 1, 0.5);
  Play(2);
  edit.transport.StopPlayback();
  ASSERT_EQ(Items(0).size(), 1u);
  ASSERT_EQ(Items(0)[0].notes.size(), 2u);
  EXPECT_NEAR(Items(0)[0].notes[0].length, 1, kFrame);
}

TEST_F(RecordingTest, WhatIsHeardIsRecorded) {
  const auto record = [this] {
    edit.recorder.PressRecord();
    Key(60, 1, 0.5);
    Play(2);
    edit.transport.StopPlayback();
    std::vector<size_t> notes;
    for (int t = 0; t < 3; ++t) notes.push_back(Items(t).empty() ? 0 : Items(t)[0].notes.size());
    for (int t = 0; t < 3; ++t) Items(t).clear();
    edit.Edited();
    return notes;
  };
  using Counts = std::vector<size_t>;
  edit.SelectTrack(kGlobalTrack, false, false);
  EXPECT_EQ(record(), (Counts{1, 0, 0})) << "all oscillators that are on";

  synth.arpLink[2] = 0;
  edit.SelectTrack(2, false, false);
  EXPECT_EQ(record(), (Counts{1, 0, 0})) << "it plays the track of the first one";
  synth.arpLink[2] = 2;

  synth.RestoreChord({0, 7}, true);
  synth.SendParameterValueFromUI(ParamIndex::Block(1, kSlotLegato), 1);
  edit.SelectTrack(0, false, false);
  edit.SelectTrack(1, false, true);
  EXPECT_EQ(record(), (Counts{2, 1, 0})) << "a legato one plays a chord's root";
}

TEST_F(RecordingTest, AnOscillatorThatIsSwitchedOnRecordsWhatItPlays) {
  edit.SelectTrack(kGlobalTrack, false, false);
  edit.recorder.PressRecord();
  Play(1);
  synth.EditParam(ParamIndex::Block(1, kSlotOscOn), 1);
  Key(60, 0.5, 0.5);
  Play(2);
  edit.transport.StopPlayback();
  ASSERT_EQ(Items(1).size(), 1u);
  EXPECT_EQ(Items(1)[0].notes.size(), 1u);
}

TEST_F(RecordingTest, AnArmedTrackKeepsWhatIsPlayedWhateverEndedItsTake) {
  const struct {
    const char* name;
    std::function<void()> end;
    bool staysArmed;
  } cases[] = {
      {"CLEAR", [this] { edit.Clear(ArrangementEditor::ClearWhat::kMidiItems); }, true},
      {"STEP", [this] { edit.recorder.ToggleStepRecording(); }, true},
      {"REC", [this] { edit.recorder.PressRecord(); }, false},
  };
  for (const auto& [name, end, staysArmed] : cases) {
    Arm(0);
    Play(1);
    end();
    Play(0.5);
    Key(60, 0, 0.5);
    Play(1);
    EXPECT_EQ(edit.IsArmed(0), staysArmed) << name;
    EXPECT_EQ(Items(0).size(), staysArmed) << name;
    edit.transport.StopPlayback();
    edit.stepRecording = false;
    Arm(0, false);
    Items(0).clear();
    edit.Edited();
  }
}

TEST_F(RecordingTest, AHeldKeyStaysOneNoteWhenItsTrackIsArmed) {
  edit.SelectTrack(0, false, false);
  edit.recorder.PressRecord();
  Key(60, 0.5, 2);
  Play(1);
  edit.ToggleArm(0);
  Play(2);
  edit.transport.StopPlayback();
  ASSERT_EQ(Items(0).size(), 1u);
  EXPECT_NEAR(Items(0)[0].notes.at(0).length, 2, kFrame);
}

// As it does before a question and when a sound is saved.
TEST_F(RecordingTest, AHeldKeyStaysOneNoteWhenItsTakeEndsAndGoesOn) {
  for (const float snap : {0.0f, 0.25f}) {
    edit.snapBeats = snap;
    Arm(0);
    Key(60, 0.5, 2);
    Play(1.1);
    edit.StopRecording();
    Key(64, 0.9, 0.5);
    Play(2);
    edit.transport.StopPlayback();
    Arm(0, false);
    ASSERT_EQ(Items(0).size(), 1u);
    ASSERT_EQ(Items(0)[0].notes.size(), 2u);
    EXPECT_NEAR(Items(0)[0].notes[0].length, 2, kFrame);
    Items(0).clear();
    edit.Edited();
  }
}

TEST_F(RecordingTest, AHeldKeyIsRecordedAsLongAsItSoundsWhenAnotherTrackIsChosen) {
  for (const bool soundsOn : {true, false}) {
    edit.SelectTrack(0, false, false);
    soundsOn ? Arm(0) : edit.recorder.PressRecord();
    Key(60, 0.5, 2);
    Play(1);
    edit.SelectTrack(1, false, false);
    EXPECT_EQ(synth.heldKeys.IsSounding(0, 60), soundsOn);
    Play(2);
    edit.transport.StopPlayback();
    Arm(0, false);
    ASSERT_EQ(Items(0).size(), 1u);
    ASSERT_EQ(Items(0)[0].notes.size(), 1u);
    EXPECT_NEAR(Items(0)[0].notes[0].length, soundsOn ? 2 : 0.5f, kFrame);
    EXPECT_TRUE(Items(1).empty());
    Items(0).clear();
    edit.Edited();
  }
}

TEST_F(RecordingTest, AKeyThatAnotherTrackSilencesIsNotRecordedThere) {
  edit.SelectTrack(0, false, false);
  Key(60, 0, 2);
  Play(1);
  edit.ToggleArm(1);
  Key(64, 0.5, 0.5);
  Play(2);
  edit.transport.StopPlayback();
  ASSERT_EQ(Items(1).size(), 1u);
  ASSERT_EQ(Items(1)[0].notes.size(), 1u);
  EXPECT_EQ(Items(1)[0].notes[0].pitch, 64);
}

TEST_F(RecordingTest, AHeldKeySnapsWhenItsTrackIsDisarmed) {
  edit.snapBeats = 0.25f;
  edit.ToggleArm(0);
  Key(60, 1, 4);
  Play(2.1);
  edit.ToggleArm(0);
  ASSERT_EQ(Items(0).size(), 1u);
  EXPECT_EQ(Items(0)[0].notes.at(0).length, 1);
}

TEST_F(RecordingTest, KeysThatOverlapStillDoWhenTheySnap) {
  edit.snapBeats = 0.25f;
  Arm(0);
  Key(60, 1, 0.55);
  Key(64, 1.5, 0.5);
  Key(60, 3.1, 0.56);  // snaps to an earlier beat, the next one to a later one
  Key(64, 3.64, 0.5);
  Key(60, 5, 0.7);
  Key(64, 5.64, 0.05);  // and ends first
  Play(7);
  edit.transport.StopPlayback();
  ASSERT_EQ(Items(0).size(), 1u);
  const std::vector<SeqNote>& notes = Items(0)[0].notes;
  ASSERT_EQ(notes.size(), 6u);
  for (const size_t first : {0, 2, 4}) {
    const float overlap = notes[first].start + notes[first].length - notes[first + 1].start;
    EXPECT_GT(overlap, 0);
    EXPECT_LT(overlap, 0.02f);
  }
}

// A legato oscillator plays it to the end.
TEST_F(RecordingTest, AChordsLastKeyEndsLast) {
  edit.snapBeats = 0.25f;
  Arm(0);
  const double lengths[][3] = {{0.92, 0.92, 0.86}, {0.86, 0.92, 0.84}, {0.92, 0.86, 0.85}};
  for (int chord = 0; chord < 3; ++chord) {
    for (int i = 0; i < 3; ++i) Key(60 + i, 2 * chord + 0.98 + 0.02 * i, lengths[chord][i]);
  }
  Play(7);
  edit.transport.StopPlayback();
  const std::vector<SeqNote>& notes = Items(0).at(0).notes;
  ASSERT_EQ(notes.size(), 9u);
  for (size_t last = 2; last < 9; last += 3) {
    EXPECT_GE(notes[last].length, notes[last - 1].length);
    EXPECT_GE(notes[last].length, notes[last - 2].length);
  }
}

TEST_F(RecordingTest, AnOverlapSwallowsNoStroke) {
  edit.snapBeats = 0.25f;
  Arm(0);
  Key(60, 1, 0.9);
  Key(64, 1.88, 0.5);
  Key(60, 1.95, 0.5);
  Key(67, 4.13, 0.63);  // snaps to a later beat, the next one to an earlier one
  Key(67, 4.8, 0.2);
  Play(6);
  edit.transport.StopPlayback();
  const std::vector<NoteSpan> notes = BuildPlaybackSchedule(synth.project).notes;
  ASSERT_EQ(notes.size(), 5u);
  EXPECT_EQ(notes[0].end, 2);
  EXPECT_EQ(notes[3].end, notes[4].start);
}

TEST_F(RecordingTest, AKeyThatReplacesAnotherStillGlidesFromIt) {
  synth.SendParameterValueFromUI(ParamIndex::Block(0, kSlotLegato), 1);
  synth.SetOneKeyFlip(true);
  for (const bool arpeggiator : {false, true}) {
    synth.SetHold(true);
    synth.SendParameterValueFromUI(ParamIndex::Block(0, kSlotArpOn), arpeggiator);
    Arm(0);
    Key(60, 1, 0.2);
    Key(64, 1.5, 0.2);
    Play(3);
    edit.transport.StopPlayback();
    Arm(0, false);
    synth.SetHold(false);
    ASSERT_EQ(Items(0).size(), 1u);
    const std::vector<SeqNote>& notes = Items(0)[0].notes;
    ASSERT_EQ(notes.size(), 2u);
    const float overlap = notes[0].start + notes[0].length - notes[1].start;
    EXPECT_NEAR(overlap, arpeggiator ? 0 : 0.01f, 1e-5f);
    Items(0).clear();
    edit.Edited();
  }
}

TEST_F(RecordingTest, AnArpeggiatorHasBothKeysWhereTheyOverlapped) {
  synth.SendParameterValueFromUI(ParamIndex::Block(0, kSlotArpOn), 1);
  edit.snapBeats = 0.25f;
  Arm(0);
  Key(60, 1, 0.3);
  Key(64, 1.22, 0.3);
  Play(3);
  edit.transport.StopPlayback();
  EXPECT_GT(Items(0).at(0).notes.at(0).length, 0.25f);
}

TEST_F(RecordingTest, AStrokeStaysWhereItemsThatLieOverEachOtherHaveItAlready) {
  edit.snapBeats = 0.25f;
  for (int i = 0; i < 2; ++i) Add(0, 0, 4, {{.start = 1, .length = 0.25f, .pitch = 60}});
  Arm(0);
  Key(60, 1, 0.2);
  Play(3);
  edit.transport.StopPlayback();
  for (const SeqItem& item : Items(0)) EXPECT_EQ(item.notes.at(0).length, 0.25f);
}

TEST_F(RecordingTest, AHandLeavesALongNoteOfTheSameKeyInTheSong) {
  Add(0, 0, 8, {{.start = 0, .length = 4, .pitch = 60}});
  Arm(0);
  Key(60, 1, 1);
  Play(3);
  edit.transport.StopPlayback();
  EXPECT_EQ(Items(0)[0].notes[0].length, 4);
}

TEST_F(RecordingTest, KeysBecomeStepsWhileNothingPlays) {
  edit.transport.SeekTo(5.5f);
  edit.SelectTrack(3, false, false);
  edit.recorder.ToggleStepRecording();
  EXPECT_EQ(edit.stepCursor, 5);
  const int before = StepCount();
  Key(60, 0, 0.01);
  Key(64, 0.05, 0.01);  // 25 ms later: still one chord
  Play(0.2);
  EXPECT_EQ(edit.stepCursor, 6);
  Key(67, 0, 0.01);
  Play(0.1);
  ASSERT_EQ(Items(3).size(), 1u);
  EXPECT_EQ(Items(3)[0].start, 4);
  EXPECT_EQ(Items(3)[0].length, 4);
  ASSERT_EQ(Items(3)[0].notes.size(), 3u);
  EXPECT_EQ(Items(3)[0].notes[1].start, 1);
  EXPECT_EQ(Items(3)[0].notes[2].start, 2);
  EXPECT_EQ(StepCount(), before + 2);

  edit.zoom.zoomX = 8;  // 2 beats of 16 are in view, from the first on
  Key(67, 0, 0.01);
  Play(0.1);
  EXPECT_LT(edit.zoom.scrollBeat, edit.stepCursor);
  EXPECT_GT(edit.zoom.scrollBeat + 2, edit.stepCursor);
}

TEST_F(RecordingTest, TheStepCursorGoesAlongWithUndoAndRedo) {
  edit.recorder.ToggleStepRecording();
  const float step = edit.GridStep();
  const auto play = [this](int key) {
    Key(key, 0, 0.1);
    Play(0.5);
  };
  play(60);
  play(61);
  EXPECT_TRUE(Undo());
  EXPECT_EQ(edit.stepCursor, step);
  EXPECT_TRUE(synth.history.Redo());
  edit.ShowRestoredProject();
  EXPECT_EQ(edit.stepCursor, 2 * step);
  EXPECT_TRUE(Undo());
  play(62);  // in its place
  ASSERT_EQ(Items(0).size(), 1u);
  ASSERT_EQ(Items(0)[0].notes.size(), 2u);
  EXPECT_EQ(Items(0)[0].notes[1].start, step);
}

TEST_F(RecordingTest, KeysAreHeardWhileNoOscillatorsTrackIsSelected) {
  edit.SelectTrack(kGlobalTrack, false, false);
  Key(60, 0, 0.5);
  EXPECT_GT(host.Render(kBeat / 4).Peak(0), 0.01);
}

TEST_F(RecordingTest, KeysFillOnlyTheItemThatIsEdited) {
  edit.PlaceMidiItem(0, 0);
  const auto play = [this] {
    Key(60, 0, 0.01);
    Play(0.1);
    return std::exchange(Items(0)[0].notes, {}).size();
  };
  EXPECT_EQ(play(), 1u);
  edit.SelectTrack(0, false, false);
  EXPECT_EQ(play(), 0u);
  ASSERT_TRUE(edit.OpenNoteEditor(0, 0));
  EXPECT_EQ(play(), 1u);
  edit.CloseNoteEditor();
  EXPECT_EQ(play(), 0u);
}

TEST_F(RecordingTest, AKeyThatIsPlayedWhileItsItemIsResizedStays) {
  Arm(0);
  Key(60, 0.5, 0.5);
  Play(1);
  edit.BeforeEdit();
  ItemDrag drag(edit, {0, 0}, false);
  for (const auto edge : {ItemDrag::Edge::kRight, ItemDrag::Edge::kLeft}) {
    drag.MoveEdge(edit, 0.125f, edge, ItemDrag::Resize::kLength, 0.1f);
    Key(64, 0.125, 0.5);
    Play(0.25);
  }
  drag.MoveEdge(edit, 0.25f, ItemDrag::Edge::kLeft, ItemDrag::Resize::kLength, 0.1f);
  edit.transport.StopPlayback();
  std::vector<float> starts;
  for (const SeqNote& note : Items(0)[0].notes) starts.push_back(Items(0)[0].start + note.start);
  ASSERT_EQ(starts.size(), 3u);
  EXPECT_NEAR(starts[0], 0.75f, kFrame);  // the rest of the one before
  EXPECT_NEAR(starts[1], 1.125f, kFrame);
  EXPECT_NEAR(starts[2], 1.375f, kFrame);
}

TEST_F(RecordingTest, ASeekOrAnEditDoesNotStopIt) {
  Arm(0);
  Key(60, 1, 8);
  Play(2);
  edit.transport.SeekTo(4);
  edit.ToggleMute(5);
  Play(3);
  EXPECT_TRUE(edit.recording);
  edit.transport.StopPlayback();
  ASSERT_EQ(Items(0).size(), 1u);
  EXPECT_NEAR(Items(0)[0].notes.at(0).length, 1, 0.06f);
}

TEST_F(RecordingTest, EachRoundIsAStepAndSoIsEachEditMeanwhile) {
  const int before = StepCount();
  Arm(0);
  Key(60, 1, 0.5);
  Key(62, 8 + 2, 0.5);
  Play(8 + 3);
  edit.ToggleMute(5);
  Key(64, 1, 0.5);
  Play(2);
  edit.transport.StopPlayback();
  EXPECT_EQ(StepCount(), before + 3);
  const auto noteCount = [&] {
    size_t count = 0;
    for (const SeqItem& item : Items(0)) count += item.notes.size();
    return count;
  };
  EXPECT_EQ(noteCount(), 3u);
  Undo();
  EXPECT_EQ(noteCount(), 1u);
  EXPECT_TRUE(edit.tracks[5].muted);
  Undo();
  EXPECT_FALSE(edit.tracks[5].muted);
  Undo();
  EXPECT_EQ(noteCount(), 0u);
}

TEST_F(RecordingTest, ALaterRoundGoesOverTheItemsOfTheFirst) {
  Arm(0);
  Key(60, 2, 0.5);
  Key(62, 8 + 1.5, 2);
  Play(8 + 4);
  edit.transport.StopPlayback();
  std::vector<float> lengths;
  for (const SeqItem& item : Items(0)) {
    for (const SeqNote& note : item.notes) {
      EXPECT_LE(note.start + note.length, item.length + kFrame);
      if (note.pitch == 62) lengths.push_back(note.length);
    }
  }
  ASSERT_EQ(lengths.size(), 1u);
  EXPECT_NEAR(lengths[0], 2, kFrame);
}

TEST_F(RecordingTest, AnotherSoundDisarmsAllTracks) {
  iplug::ByteChunk state;
  ASSERT_TRUE(synth.SerializeState(state));
  const std::function<void()> changes[] = {[&] { synth.ResetToInitPreset(); },
                                           [&] { synth.UnserializeState(state, 0); }};
  for (const auto& change : changes) {
    Arm(0);
    change();
    EXPECT_FALSE(edit.IsArmed(0));
    edit.transport.StartPlayback();
    synth.SendParameterValueFromUI(kSlotCutoff, 0.3);
    Play(1);
    edit.transport.StopPlayback();
    EXPECT_TRUE(synth.project.tracks[0].lanes.empty());
  }
}

// As a host restores it, which asks nobody to stop recording.
TEST_F(RecordingTest, ARestoredSoundGetsNoNotesOfTheOneBefore) {
  iplug::ByteChunk state;
  ASSERT_TRUE(synth.SerializeState(state));
  Arm(0);
  Key(60, 0.5, 1);
  Play(2);
  synth.UnserializeState(state, 0);
  Play(1);
  EXPECT_TRUE(Items(0).empty());
  EXPECT_TRUE(synth.project.tracks[0].items.empty());
}

// The arrangement that records is sent before a block has taken the switch.
TEST_F(RecordingTest, SoloWorksWhileATrackIsArmed) {
  Arm(0);
  Play(0.5);
  const int solo = ParamIndex::Block(0, kSlotSolo);
  synth.SendParameterValueFromUI(solo, 1);
  Add(1, 0, 4);
  Play(0.5);
  EXPECT_TRUE(synth.GetParam(solo)->Bool());
  EXPECT_TRUE(synth.project.tracks[0].soloed);
  edit.ToggleSolo(0);
  Play(0.5);
  EXPECT_FALSE(synth.GetParam(solo)->Bool());
}

TEST_F(RecordingTest, ASoloThatItsLaneRecordsGoesBackWithOneStep) {
  FakeClock clock;
  synth.openProject = &edit;
  Arm(0);
  const int solo = ParamIndex::Block(0, kSlotSolo), steps = StepCount();
  for (const double value : {1, 0}) {
    clock.Advance(1000 * kMillisecond);
    synth.SendParameterValueFromUI(solo, value);
    Play(0.5);
  }
  EXPECT_EQ(StepCount(), steps + 2);
  for (const bool before : {true, false}) {
    Undo();
    Play(0.5);
    EXPECT_EQ(synth.GetParam(solo)->Bool(), before);
    EXPECT_EQ(synth.project.tracks[0].soloed, before);
  }
  synth.history.Redo();
  Play(0.5);
  EXPECT_TRUE(synth.project.tracks[0].soloed);
  synth.openProject = nullptr;
}

// The end of a round comes in when the next one has begun.
TEST_F(RecordingTest, EachRoundThatIsSungIsAStep) {
  synth.SetInputLatency(0.1);
  synth.SetMicTrackArmed(true);
  const int before = StepCount();
  edit.recorder.PressRecord();
  Play(2 * 8 + 4);
  edit.transport.StopPlayback();
  EXPECT_EQ(Items(kMicTrack).size(), 3u);
  EXPECT_EQ(StepCount(), before + 3);
  EXPECT_TRUE(Undo());
  EXPECT_EQ(Items(kMicTrack).size(), 2u);
}

TEST_F(RecordingTest, NotesAndTheMicrophonesTakeAreOneStep) {
  const int before = StepCount();
  synth.SetMicTrackArmed(true);
  Arm(0);
  Key(60, 1, 0.5);
  Play(3);
  edit.transport.StopPlayback();
  EXPECT_EQ(Items(0).size(), 1u);
  EXPECT_EQ(Items(kMicTrack).size(), 1u);
  EXPECT_EQ(StepCount(), before + 1);
}

TEST_F(RecordingTest, TheNextRoundSoundsAsItWasPlayedToTheFrame) {
  Arm(0);
  Key(60, 1.2345, 0.5);
  const Sound played{.channels = {Hear(8)}}, recorded{.channels = {Hear(8)}};
  ASSERT_GT(played.FirstSound(), kBeat);
  EXPECT_NEAR(recorded.FirstSound(), played.FirstSound(), 1);
}

// The arrangement doesn't play along with the keys that it records.
TEST_F(RecordingTest, IsHeardOnceInTheRoundInWhichItIsPlayed) {
  const auto play = [this](bool records) {
    edit.snapBeats = 0.25f;
    edit.transport.StartPlayback();
    if (records) Arm(0);
    Key(60, 7.95, 0.2);  // belongs to the start of the loop
    Key(64, 8.01, 0.4);
    const std::vector<double> sound = Hear(10);
    edit.transport.StopPlayback();
    host.Render(4 * kBeat);  // it fades
    return sound;
  };
  const std::vector<double> live = play(false), recorded = play(true);
  EXPECT_FALSE(Items(0).empty());
  for (size_t i = 0; i < live.size(); ++i) {
    ASSERT_NEAR(recorded[i], live[i], 1e-4) << "beat " << double(i) / kBeat;
  }
}

TEST_F(RecordingTest, SaysThatNoInputIsOpen) {
  for (const auto kind : {iplug::Deliverable::Vst3, iplug::Deliverable::Standalone}) {
    const UserFolder user;
    TestHost program(kind);
    Zarvine& instrument = program.Make<Zarvine>();
    ArrangementEditor song(instrument);
    song.ShowIn(*this);
    const auto told = [&](bool enabled, bool open) {
      instrument.capture.micEnabled = enabled;
      instrument.SetMicInputState(open);
      messages.clear();
      song.ToggleArm(kMicTrack);
      const size_t armed = messages.size();
      song.ToggleArm(kMicTrack);
      EXPECT_EQ(messages.size(), armed) << "it was switched off";
      return armed == 1;
    };
    EXPECT_FALSE(told(true, true));
    EXPECT_TRUE(told(false, false));
    EXPECT_EQ(told(true, false), kind == iplug::Deliverable::Standalone);
  }
}

}  // namespace
}  // namespace zarvine
