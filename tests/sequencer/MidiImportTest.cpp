#include <filesystem>
#include <thread>

#include "framework/core/BackgroundWork.h"
#include "persistence/History.h"
#include "plugin/Zarvine.h"
#include "plugin/arrangement/ProjectSnapshot.h"
#include "sequencer/MidiSeqOverlay.h"
#include "sequencer/view/AudioFileMenu.h"
#include "songedit/midifile/MidiFile.h"
#include "support/FakeDesktop.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

#include <gtest/gtest.h>

namespace zarvine {
namespace {

class MidiImportTest : public testing::Test {
 protected:
  std::string Write(int tracks, float length) {
    std::vector<MidiExportTrack> list;
    for (int t = 0; t < tracks; ++t) {
      list.push_back({"Part " + std::to_string(t + 1), {{length - 1, 1, 40 + t}}});
    }
    const std::vector<uint8_t> bytes = BuildMidiFile(list, 100, 3, 4);
    const std::string path = folder / "song.mid";
    WriteFile(path, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    return path;
  }
  const std::vector<SeqItem>& Items(int track) { return synth.project.tracks[size_t(track)].items; }
  void ImportSample(float beat, const std::string& path) {
    view.edit.ImportSampleFile(kMicTrack, beat, path);
    while (iplug::BackgroundWork::IsUnderWay()) std::this_thread::yield();
    editor.Advance(100);
  }
  void Press(const IRECT& r) { view.importDialog.Press(r.CentreX(), r.CentreY()); }

  UserFolder user;
  ScratchFolder folder;
  TestHost host;
  Zarvine& synth = host.Make<Zarvine>();
  TestEditor editor{synth};
  MidiSeqOverlay& view = *dynamic_cast<MidiSeqOverlay*>(editor.Find(kTagSequencer));
};

TEST_F(MidiImportTest, ASingleTrackGoesToTheActiveOscillator) {
  view.edit.SelectTrack(2, false, false);
  view.ImportMidiFile(Write(1, 17.5f));
  EXPECT_FALSE(view.importDialog.IsOpen());
  ASSERT_EQ(Items(2).size(), 1u);
  EXPECT_EQ(Items(2)[0].length, 18);
  EXPECT_EQ(synth.project.length, 18);  // six bars of three
  EXPECT_EQ(synth.project.loopEnd, 18);
  EXPECT_NEAR(synth.project.tempo, 100, 0.001);
  EXPECT_EQ(synth.project.timeSigNumerator, 3);
  EXPECT_TRUE(synth.history.Undo());
  EXPECT_TRUE(Items(2).empty());
  EXPECT_TRUE(view.edit.tracks[2].items.empty());
}

TEST_F(MidiImportTest, TheButtonIsLetGoBeforeItsDialogOpens) {
  synth.editor->ShowMidiSequencer();
  editor.Advance(100);
  FakeDesktop desktop;
  desktop.AnswerNext(Write(1, 4));
  const IRECT& button = view.Layout().importButtonRect;
  editor.Click({button.CentreX(), button.CentreY()});
  editor.Advance(300);
  EXPECT_EQ(Items(0).size(), 1u);
  EXPECT_FALSE(view.edit.IsDragging());
  EXPECT_EQ(view.feedback.flashButton, -1);
}

TEST_F(MidiImportTest, ManyTracksAreAssignedInADialog) {
  view.ImportMidiFile(Write(12, 2000));
  ImportDialog& dialog = view.importDialog;
  ASSERT_TRUE(dialog.IsOpen());
  dialog.Layout({0, 0, 700, 500}, 1);
  EXPECT_EQ(dialog.assignment.Slots(), (std::vector<int>{0, 1, 2, 3, 4, 5, 6, 7, -1, -1, -1, -1}));
  Press(dialog.selectSecond);
  EXPECT_EQ(dialog.assignment.Slots(),
            (std::vector<int>{-1, -1, -1, -1, -1, -1, -1, -1, 0, 1, 2, 3}));

  // A press toggles a row, unless it becomes a scroll.
  const ImportAssignment before = dialog.assignment;
  const IRECT row = dialog.RowRect(8);
  dialog.Press(row.L + 5, row.CentreY());
  EXPECT_EQ(dialog.assignment.Count(), 3);
  dialog.Drag(row.CentreY() + 40);
  dialog.Release();
  EXPECT_EQ(dialog.assignment.Slots(), before.Slots());

  view.ApplyMidiImport();
  EXPECT_EQ(synth.project.length, 512);
  ASSERT_EQ(Items(3).size(), 1u);
  EXPECT_LE(Items(3)[0].length, 512);
  iplug::ByteChunk chunk;
  ASSERT_TRUE(synth.SerializeState(chunk));
  EXPECT_GT(synth.UnserializeState(chunk, 0), 0);
  EXPECT_EQ(synth.project.length, 512);
}

TEST_F(MidiImportTest, WhatIsNoMidiFileChangesNothing) {
  WriteFile(folder / "text.mid", "hello");
  view.ImportMidiFile(folder / "text.mid");
  EXPECT_TRUE(editor.Graphics().GetMessageBox().IsOpen());
  EXPECT_FALSE(synth.history.CanUndo());
}

TEST_F(MidiImportTest, AnImportedSampleReplacesNoOther) {
  const std::string path = folder / "kick.wav";
  WriteFile(path, "one");
  ImportSample(0, path);
  WriteFile(path, "two");
  ImportSample(4, path);
  const std::vector<SeqItem> clips = synth.project.audioTracks[0].clips;
  ASSERT_EQ(clips.size(), 2u);
  EXPECT_EQ(ReadFile(clips[0].filePath), "one");
  EXPECT_EQ(ReadFile(clips[1].filePath), "two");
  EXPECT_EQ(std::filesystem::path(clips[1].filePath).filename(), "kick_1.wav");
  ImportSample(4, clips[0].filePath);  // lies there already
  EXPECT_EQ(synth.project.audioTracks[0].clips[2].filePath, clips[0].filePath);

  IPopupMenu menu;
  std::string chosen;
  FillAudioFileMenu(
      menu, synth.sampleFolders, folder / "none", [&](const std::string& file) { chosen = file; },
      [] {});
  IPopupMenu& samples = *menu.GetItem(1).subMenu;
  ASSERT_EQ(samples.Count(), 2);
  samples.SetChosenIndex(1);
  samples.RunFunction();
  EXPECT_EQ(chosen, clips[1].filePath);
}

}  // namespace
}  // namespace zarvine
