// What comes between somebody and the song.
#include "persistence/History.h"
#include "plugin/Transport.h"
#include "sequencer/gestures/OpenArrangement.h"
#include "ui/main/SettingsOverlay.h"
#include "ui/shell/ControlTags.h"

namespace zarvine {
namespace {

constexpr int kBeat = 24'000;  // frames at 120 BPM

class Interruptions : public OpenArrangement {
 protected:
  void Record() {
    for (const HeaderButtonTarget& target : view.Layout().headerButtonTargets) {
      if (target.track != 0 || target.kind != kHeaderArm) continue;
      editor.Click(MiddleOf(target.rect));
      break;
    }
  }
  void RecordANote() {
    Record();
    host.Note(60, 100, kBeat, kBeat / 2);
    host.Render(2 * kBeat);
    ASSERT_TRUE(edit.recording);
  }
  size_t NoteCount() const {
    size_t count = 0;
    for (const SeqItem& item : Items(0)) count += item.notes.size();
    return count;
  }
};

TEST_F(Interruptions, AClosedWindowKeepsWhatWasRecorded) {
  RecordANote();
  editor.Close();
  EXPECT_EQ(NoteCount(), 1u);
  EXPECT_FALSE(synth.recordedMidi.recording);
  editor.Open();
  editor.Advance(100);
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_EQ(NoteCount(), 0u);
}

TEST_F(Interruptions, ALoadedSoundIsUnchangedThoughItsTracksAreLinked) {
  TestHost other;
  Zarvine& maker = other.Make<Zarvine>();  // without a window
  maker.EditParam(ParamIndex::Block(0, kSlotSendTo), 0b10);
  maker.EditParam(ParamIndex::Block(0, kSlotDfm), 1);
  iplug::ByteChunk state;
  ASSERT_TRUE(maker.SerializeState(state));
  synth.UnserializeState(state, 0);
  synth.stateModified = false;
  editor.Advance(100);
  EXPECT_NE(edit.tracks[0].linkGroup, 0);
  EXPECT_FALSE(synth.stateModified);
}

TEST_F(Interruptions, SpaceStartsNothingThatTheSettingsCover) {
  const auto space = [&]() -> bool {
    view.TakeKey({.code = IKeyPress::kSpace, .text = " "});
    return synth.transport.playing;
  };
  Overlay* settings = synth.editor->settingsOverlay;
  synth.editor->ShowOverlay(settings, true);
  EXPECT_FALSE(space());
  synth.editor->ShowOverlay(settings, false);
  EXPECT_TRUE(space());
  synth.editor->ShowOverlay(settings, true);
  EXPECT_FALSE(space());  // it stops from anywhere
}

TEST_F(Interruptions, UndoWhileRecordingTakesBackTheTakeAndRedoBringsIt) {
  Tap(At(3, 2));
  RecordANote();
  Undo();
  EXPECT_TRUE(edit.recording);  // another take: the track is armed
  EXPECT_EQ(NoteCount(), 0u);
  EXPECT_EQ(Items(3).size(), 1u);
  EXPECT_TRUE(synth.history.Redo());
  EXPECT_EQ(NoteCount(), 1u);
}

TEST_F(Interruptions, ASwitchThatIsRecordedComesBackWithOneStep) {
  Record();
  host.Render(kBeat);
  const int slot = ParamIndex::Block(0, kSlotLegato);
  synth.SendParameterValueFromUI(slot, 1);
  host.Render(kBeat);
  editor.Advance(100);
  EXPECT_FALSE(synth.project.tracks[0].lanes.empty());
  Undo();
  EXPECT_EQ(synth.ParamValue(slot), 0);
  EXPECT_TRUE(synth.project.tracks[0].lanes.empty());
}

TEST_F(Interruptions, ATakeIsNotLostToResetWithoutAQuestion) {
  synth.stateModified = false;
  RecordANote();
  editor.Click(TestEditor::CentreOf(editor.Find(kTagPresetReset)));
  EXPECT_TRUE(editor.Graphics().GetMessageBox().IsOpen());
  editor.AnswerBox(kResultNo);
  EXPECT_EQ(NoteCount(), 1u);
}

TEST_F(Interruptions, ASongThatIsLoadedEndsTheDragAndTheRecording) {
  Tap(At(0, 8.2f));
  iplug::ByteChunk saved;
  ASSERT_TRUE(synth.SerializeState(saved));
  const ProjectSnapshot song = synth.project;
  Tap(At(1, 4.2f));
  RecordANote();
  editor.Press(At(1, 4.5f));
  editor.Drag(At(1, 7));
  ASSERT_GT(synth.UnserializeState(saved, 0), 0);
  editor.Drag(At(1, 9));
  editor.Advance(100);
  editor.Release(At(1, 9));
  editor.Advance(100);
  EXPECT_TRUE(synth.project.HasSameContent(song));
  EXPECT_FALSE(edit.recording);
}

TEST_F(Interruptions, EscapeInTheMiddleOfADragKeepsItAsOneStep) {
  Tap(At(0, 0.3f));
  editor.Press(At(0, 0.5f));
  editor.Drag(At(0, 3));
  editor.Drag(At(0, 4.5f));
  editor.KeyDown(iplug::IKeyPress::kEscape);
  EXPECT_TRUE(view.IsHidden());
  editor.Drag(At(0, 9));
  editor.Release(At(0, 9));
  EXPECT_EQ(Items(0)[0].start, 4);
  Undo();
  EXPECT_EQ(Items(0)[0].start, 0);
}

// On the computer keyboard, X is for higher notes.
TEST_F(Interruptions, AnotherOctaveKeepsTheTake) {
  RecordANote();
  editor.Advance(100);  // the take is seen, and selected
  editor.KeyDown('X');
  editor.Click(MiddleOf(view.Layout().playButtonRect));  // stops
  editor.KeyUp('X');
  editor.KeyDown('X');
  EXPECT_EQ(NoteCount(), 1u);
  editor.KeyDown(iplug::IKeyPress::kDelete);
  EXPECT_EQ(NoteCount(), 0u);
}

TEST_F(Interruptions, AnEditWhileItPlaysAndRecordsLosesNoNote) {
  RecordANote();
  host.Note(64, 100, 0, 3 * kBeat);
  host.Render(kBeat);
  Tap(At(5, 2.2f));  // makes an item there
  host.Note(67, 100, kBeat, kBeat / 2);
  host.Render(2 * kBeat);
  editor.Click(MiddleOf(view.Layout().playButtonRect));  // stops
  EXPECT_FALSE(edit.playing);
  EXPECT_EQ(NoteCount(), 3u);
  for (const SeqItem& item : Items(0)) EXPECT_FALSE(item.notes.empty());
}

}  // namespace
}  // namespace zarvine
