#include "songedit/ArrangementEditor.h"

#include <array>
#include <cmath>
#include <random>
#include <thread>

#include "framework/core/BackgroundWork.h"
#include "framework/media/WavFile.h"
#include "persistence/History.h"
#include "persistence/PanelState.h"
#include "plugin/HeldKeys.h"
#include "plugin/Settings.h"
#include "plugin/Transport.h"
#include "songedit/EditedArrangement.h"
#include "songedit/PointEdits.h"
#include "songedit/midifile/MidiFile.h"
#include "support/ScratchFolder.h"

namespace zarvine {
namespace {

using ArrangementEditorTest = EditedArrangement;

const std::vector<SeqNote> kOneNote = {{1, 2, 60}};

TEST_F(ArrangementEditorTest, SplitsNotesWithTheirItem) {
  Select({Add(0, 0, 4, kOneNote)});
  edit.cursorBeat = 1.0005f;
  edit.activeItem = 0;
  edit.cursorBeat = 2;
  edit.SplitAtCursor();
  ASSERT_EQ(Items(0).size(), 2u);
  EXPECT_EQ(Items(0)[0].notes[0].start, 1);
  EXPECT_EQ(Items(0)[0].notes[0].length, 1);
  EXPECT_EQ(Items(0)[1].start, 2);
  EXPECT_EQ(Items(0)[1].notes[0].start, 0);
  EXPECT_EQ(Items(0)[1].notes[0].length, 1);
  edit.cursorBeat = 0.0005f;  // too near to the start
  edit.SplitAtCursor();
  EXPECT_EQ(Items(0).size(), 2u);
  ExpectStored();
  EXPECT_TRUE(Undo());
  EXPECT_EQ(Items(0).size(), 1u);
}

TEST_F(ArrangementEditorTest, LinkedCopiesAreSplitTogetherAndStayLinked) {
  edit.selectedTrackMask = 0b11;
  edit.links.LinkSelectedTracks();
  edit.PlaceMidiItem(0, 0);
  ASSERT_EQ(Items(1).size(), 1u);
  EXPECT_NE(Items(0)[0].linkId, 0);
  edit.OpenNoteEditor(0, 0);
  edit.ActiveItem()->notes.push_back({0, 1, 64});
  edit.FinishNoteEdit();
  EXPECT_EQ(Items(1)[0].notes.size(), 1u);
  edit.CloseNoteEditor();
  Select({{0, 0}});
  edit.cursorBeat = 0.5f;
  edit.SplitAtCursor();
  for (int t = 0; t < 2; ++t) {
    ASSERT_EQ(Items(t).size(), 2u);
    EXPECT_EQ(Items(t)[0].linkId, Items(0)[0].linkId);
    EXPECT_EQ(Items(t)[1].linkId, Items(0)[1].linkId);
    EXPECT_EQ(Items(t)[1].notes.size(), 1u);
  }
  EXPECT_NE(Items(0)[0].linkId, Items(0)[1].linkId);
  EXPECT_NE(Items(0)[1].linkId, 0);
}

TEST_F(ArrangementEditorTest, MirrorsSeveralItemsInTheirSpanAndEachInside) {
  Select({Add(0, 0, 2, {{0, 0.5f, 60}}), Add(0, 4, 1)});
  edit.MirrorItems();
  EXPECT_EQ(Items(0)[0].start, 3);
  EXPECT_EQ(Items(0)[1].start, 0);
  EXPECT_EQ(Items(0)[0].notes[0].start, 1.5f);
}

TEST_F(ArrangementEditorTest, MirrorsOnlyWhatIsHeard) {
  Select({Add(0, 0, 2, {{1.5f, 1, 60}, {3, 1, 62}})});  // it was longer before
  edit.MirrorItems();
  const std::vector<SeqNote>& notes = Items(0)[0].notes;
  EXPECT_EQ(notes[0].start, 0);
  EXPECT_EQ(notes[0].length, 0.5f);
  EXPECT_EQ(notes[1].start, 3);
}

TEST_F(ArrangementEditorTest, ExportsWhatIsHeard) {
  Add(2, 4, 2, {{0, 1, 60}, {1.5f, 4, 61}, {2, 1, 62}});  // shortened
  Add(5, 15, 3, {{0.5f, 2, 63}, {1, 1, 64}});             // the song ends at 16
  const std::vector<uint8_t> bytes = edit.BuildMidiExport();
  MidiFileData file;
  ASSERT_TRUE(ParseMidiFile(bytes.data(), bytes.size(), file));
  std::vector<std::array<float, 3>> notes;
  for (const MidiFileTrack& track : file.tracks) {
    for (const SeqNote& n : track.notes) notes.push_back({n.start, n.length, float(n.pitch)});
  }
  EXPECT_EQ(notes,
            (std::vector<std::array<float, 3>>{{4, 1, 60}, {5.5f, 0.5f, 61}, {15.5f, 0.5f, 63}}));
  EXPECT_EQ(file.tracks.at(1).name, "OSC 6");

  Items(2).clear();
  Items(5)[0].notes.erase(Items(5)[0].notes.begin());
  EXPECT_TRUE(edit.BuildMidiExport().empty());
}

TEST_F(ArrangementEditorTest, MirroredNotesStaySelected) {
  Add(0, 0, 4, {{0, 1, 60}, {1, 0.5f, 62}, {3, 1, 64}});
  ASSERT_TRUE(edit.OpenNoteEditor(0, 0));
  edit.SelectNote(0);
  edit.SelectNote(1);
  edit.MirrorNotes();
  EXPECT_EQ(Items(0)[0].notes[0].pitch, 62);
  edit.MirrorNotes();  // and back
  EXPECT_EQ(Items(0)[0].notes[0].pitch, 60);
  EXPECT_EQ(Items(0)[0].notes[2].start, 3);
}

TEST_F(ArrangementEditorTest, PastesWhereThereIsRoom) {
  Select({Add(1, 0, 4, kOneNote)});
  edit.clipboard.CopySelection();
  edit.transport.SeekTo(14);
  edit.clipboard.PasteSelection();
  EXPECT_EQ(Items(1).size(), 1u);
  EXPECT_EQ(messages.size(), 1u);
  edit.transport.StartPlayback();
  edit.cursorBeat = 14;
  edit.clipboard.PasteSelection();
  ASSERT_EQ(Items(1).size(), 2u);
  EXPECT_EQ(Items(1)[1].start, 12);
  edit.transport.StopPlayback();

  // What the shift counts from is the track that was active at the copy.
  edit.SelectTrack(4, false, false);
  edit.transport.SeekTo(2);
  edit.clipboard.PasteSelection();
  ASSERT_EQ(Items(4).size(), 1u);
  EXPECT_EQ(Items(4)[0].start, 2);
  EXPECT_EQ(edit.cursorBeat, 6);

  // What fills the arrangement leaves no room: the next one doesn't go to its beginning.
  edit.transport.SeekTo(12);
  edit.clipboard.PasteSelection();
  edit.Idle();
  edit.clipboard.PasteSelection();
  EXPECT_EQ(Items(4).size(), 2u);
  edit.transport.StartPlayback();
  host.Render(480);
  edit.Idle();
  EXPECT_LT(edit.cursorBeat, 1);
}

TEST_F(ArrangementEditorTest, AnErasedCopyStaysAway) {
  edit.selectedTrackMask = 0b111;
  edit.links.LinkSelectedTracks();
  edit.PlaceMidiItem(0, 2);
  edit.DeleteItem(0, 0);
  edit.SetVisible(true);
  EXPECT_TRUE(Items(0).empty());
  edit.SelectItem(1, 0);
  edit.ActiveItem()->notes = kOneNote;
  edit.FinishNoteEdit();
  EXPECT_EQ(Items(2)[0].notes.size(), 1u);  // the others still share their notes
}

TEST_F(ArrangementEditorTest, ARegionPlaysOnlyAfterItsJump) {
  edit.transport.AddRegion(8, 12);
  edit.transport.StartPlayback();
  for (const bool seeks : {true, false}) {
    edit.transport.PlayRegion(0);
    seeks ? edit.transport.SeekTo(4) : edit.SetLengthBars(8);
    host.Render(120'000);  // 5 beats: the next bar has begun
    edit.Idle();
    EXPECT_EQ(edit.activeRegion, -1);
  }
}

// That is played within the next 20.
long LastBeat(TestHost& host, ArrangementEditor& edit) {
  double last = 0;
  for (int beat = 0; beat < 20; ++beat) {
    host.Render(24000);
    edit.Idle();
    last = std::max(last, double(edit.plugin.transport.position));
  }
  return std::lround(last);
}

TEST_F(ArrangementEditorTest, PlaysOnInWhatTheRulerShows) {
  const auto lastBeat = [&] { return LastBeat(host, edit); };
  const auto playRegion = [&] {
    edit.transport.PlayRegion(0);
    host.Render(120'000);  // to the next bar
    edit.Idle();
    ASSERT_EQ(edit.activeRegion, 0);
  };
  edit.transport.StartPlayback();
  edit.SetLengthBars(5);
  EXPECT_EQ(lastBeat(), 19) << "the new bar plays";
  edit.transport.SetLoop(4, 8);
  EXPECT_EQ(lastBeat(), 7);
  Undo();
  EXPECT_EQ(lastBeat(), 19) << "the loop was taken back";
  edit.transport.SetLoop(16, 20);
  edit.SetLengthBars(3);
  edit.SetLengthBars(5);
  EXPECT_EQ(lastBeat(), 19) << "the loop was cut off";

  edit.transport.AddRegion(0, 4);
  playRegion();
  EXPECT_EQ(lastBeat(), 3);
  Undo();
  EXPECT_EQ(lastBeat(), 19) << "the region was taken back";
  edit.transport.AddRegion(0, 4);
  edit.transport.SetLoop(8, 12);
  playRegion();
  Undo();
  EXPECT_EQ(lastBeat(), 3) << "the region leads into no loop any more";
}

TEST_F(ArrangementEditorTest, ASeekStaysInWhatTheRulerShows) {
  edit.transport.AddRegion(8, 12);
  edit.transport.StartPlayback();
  host.Render(240'000);  // to beat 10
  edit.Idle();
  edit.transport.SetLoop(2, 6);  // waits for its bar
  edit.transport.SeekTo(3);
  host.Render(96'000);
  EXPECT_EQ(LastBeat(host, edit), 5);

  for (const bool leaves : {false, true}) {
    edit.transport.PlayRegion(0);
    host.Render(120'000);
    edit.Idle();
    ASSERT_EQ(edit.activeRegion, 0);
    edit.transport.SeekTo(leaves ? 3 : 11);
    host.Render(leaves ? 96'000 : 240'000);
    EXPECT_EQ(LastBeat(host, edit), 5) << "the region leads into the loop all the same";
  }

  edit.transport.StopPlayback();
  edit.transport.SetLoop(0, 0);
  edit.transport.SeekTo(9);
  edit.transport.StartPlayback();
  edit.transport.SetLoop(0, 2);
  edit.transport.PlayRegion(0);  // before the loop's turn
  edit.transport.SeekTo(1);
  host.Render(120'000);
  EXPECT_EQ(LastBeat(host, edit), 1);
}

TEST_F(ArrangementEditorTest, UndoLeavesARegionToItsBar) {
  edit.transport.AddRegion(8, 12);
  edit.transport.StartPlayback();
  for (const bool withLoop : {false, true}) {
    Add(1, withLoop ? 4 : 0, 4);
    if (withLoop) edit.transport.SetLoop(0, 8);
    edit.transport.PlayRegion(0);
    Undo();
    host.Render(120'000);  // 5 beats: the next bar has begun
    edit.Idle();
    EXPECT_EQ(edit.activeRegion, 0) << withLoop;
    edit.transport.SeekTo(0);
    host.Render(120'000);
    edit.Idle();
  }
}

TEST_F(ArrangementEditorTest, AutomationGoesWithPastedItemsToTheOtherOscillator) {
  Select({Add(1, 0, 4)});
  const int cutoff = ParamIndex::Block(1, kSlotCutoff);
  edit.tracks[1].lanes = {{cutoff, "", {{0, 0.25f}, {4, 0.75f}}, false},
                          {kPitchBendTarget, "", {{0, 0.5f}}, false}};
  edit.clipboard.CopySelection();
  edit.SelectTrack(4, false, false);
  edit.transport.SeekTo(8);
  edit.clipboard.PasteSelection();
  ASSERT_EQ(edit.tracks[4].lanes.size(), 1u);
  EXPECT_EQ(edit.tracks[4].lanes[0].target, ParamIndex::Block(4, kSlotCutoff));
  const AutomationLane& lane = edit.tracks[4].lanes[0];
  EXPECT_NEAR(lane.ValueAt(10), 0.5f, 1e-4);
  // What that one plays elsewhere sounds as before.
  EXPECT_EQ(lane.ValueAt(7), edit.ParamPosition(lane.target));
  EXPECT_EQ(lane.ValueAt(13), edit.ParamPosition(lane.target));
}

TEST_F(ArrangementEditorTest, LinkedItemsLeaveAsOne) {
  edit.selectedTrackMask = 0b11;
  edit.links.LinkSelectedTracks();
  edit.PlaceMidiItem(0, 0);
  ASSERT_EQ(Items(1).size(), 1u);

  Select({{1, 0}});
  edit.clipboard.CopySelection();
  edit.SelectTrack(2, false, false);
  edit.cursorBeat = 8;
  edit.clipboard.PasteSelection();
  EXPECT_EQ(Items(0).size(), 1u) << "pasted to another track";
  EXPECT_EQ(Items(2).size(), 1u);

  Select({{0, 0}});
  const ItemDrag drag(edit, {0, 0}, true);
  EXPECT_FALSE(edit.CanMoveToTrack(drag, 0, 1)) << "it is there";
  edit.MoveDraggedItemsToTrack(drag, 0, 4);
  EXPECT_TRUE(Items(0).empty() && Items(1).empty());
  EXPECT_EQ(Items(4).size(), 1u);
  EXPECT_TRUE(Items(5).empty());
}

TEST_F(ArrangementEditorTest, LinkedItemsThatFollowOneAnotherAllLeave) {
  for (const float start : {0.0f, 4.0f, 8.0f}) {
    SeqItem& item = Items(4).emplace_back();
    item.start = start;
    item.length = 4;
    item.linkId = 5;
  }
  edit.Edited();
  Select({{4, 1}});
  edit.clipboard.CopySelection();
  edit.SelectTrack(6, false, false);
  edit.clipboard.PasteSelection();
  EXPECT_EQ(Items(6).size(), 3u);
  Select({{4, 1}});
  edit.MoveDraggedItemsToTrack(ItemDrag(edit, {4, 1}, true), 4, 2);
  EXPECT_EQ(Items(2).size(), 3u);
  EXPECT_TRUE(Items(4).empty());
}

TEST_F(ArrangementEditorTest, APastedClipFollowsTheTempoAsItsOriginalDoes) {
  const int track = edit.AddAudioTrack();
  SeqItem clip;
  clip.length = 2;
  clip.offset = 1;
  clip.filePath = "voice.wav";
  edit.AddClip(track, clip);
  Select({{track, 0}});
  edit.clipboard.CopySelection();
  synth.SetTempo(90);
  edit.FollowProject();
  edit.transport.SeekTo(8);
  edit.clipboard.PasteSelection();
  ASSERT_EQ(Items(track).size(), 2u);
  EXPECT_EQ(Items(track)[0].rate, 0.75f);
  EXPECT_EQ(Items(track)[1].rate, 0.75f);
  EXPECT_EQ(Items(track)[1].offset, Items(track)[0].offset);

  ProjectSnapshot other = synth.project;
  other.audioTracks[size_t(track - kMicTrack)].clips.clear();
  synth.SubmitProject(other, 0);
  synth.SetTempo(60);  // that of another song
  edit.TakeLoadedSong();
  edit.SelectTrack(track, false, false);
  edit.clipboard.PasteSelection();
  ASSERT_EQ(Items(track).size(), 1u);
  EXPECT_EQ(Items(track)[0].rate, 1);
  EXPECT_EQ(Items(track)[0].offset, 0.5f) << "the same second of the file";
  EXPECT_EQ(Items(track)[0].length, 1);
}

// There all songs are heard at the host's tempo, whatever theirs is.
TEST_F(ArrangementEditorTest, AClipPlaysAsFastInAnotherSongInAHost) {
  const int track = edit.AddAudioTrack();
  SeqItem clip;
  clip.length = 2;
  clip.offset = 1;
  clip.filePath = "voice.wav";
  edit.AddClip(track, clip);
  host.time = iplug::HostTime{.tempo = 100};
  host.Render(256);
  edit.clipboard.CopySelection();
  synth.SubmitProject({}, 0);
  synth.SetTempo(60);
  edit.TakeLoadedSong();
  host.Render(256);
  edit.SelectTrack(kMicTrack, false, false);  // it has no other one yet
  edit.clipboard.PasteSelection();
  ASSERT_EQ(Items(kMicTrack).size(), 1u);
  EXPECT_EQ(Items(kMicTrack)[0].length, 2);
  EXPECT_EQ(Items(kMicTrack)[0].rate, 0.5f) << "half as fast in a song of half the tempo";
  EXPECT_EQ(Items(kMicTrack)[0].offset, 0.5f);
}

TEST_F(ArrangementEditorTest, PartsOfAClipMeetInASongOfAnotherTempo) {
  const int track = edit.AddAudioTrack();
  SeqItem clip;
  clip.length = 4;
  clip.filePath = "voice.wav";
  edit.AddClip(track, clip);
  clip.start = 6;  // the same sound again, on a beat of its own
  edit.AddClip(track, clip);
  for (const float cut : {1.0f, 3.0f}) {
    Select({{track, 0}, {track, 1}});
    edit.cursorBeat = cut;
    edit.SplitAtCursor();
  }
  Select({{track, 0}, {track, 1}, {track, 2}, {track, 3}});
  edit.clipboard.CopySelection();
  synth.SubmitProject({}, 0);
  synth.SetTempo(180);
  edit.TakeLoadedSong();
  edit.AddAudioTrack();
  edit.SelectTrack(track, false, false);
  edit.cursorBeat = 0;
  edit.clipboard.PasteSelection();
  std::vector<std::array<float, 3>> places;
  for (const SeqItem& part : Items(track)) places.push_back({part.start, part.length, part.offset});
  EXPECT_EQ(places, (std::vector<std::array<float, 3>>{
                        {0, 1.5f, 0}, {1.5f, 3, 1.5f}, {4.5f, 1.5f, 4.5f}, {6, 6, 0}}));
}

TEST_F(ArrangementEditorTest, WhatIsClearedOnOneOfLinkedTracksStaysCleared) {
  edit.selectedTrackMask = 0b111;
  edit.links.LinkSelectedTracks();
  edit.PlaceMidiItem(0, 0);
  edit.activeItem = -1;
  edit.selectedItems.clear();
  edit.selectedTrackMask = 0b1;
  edit.Clear(ArrangementEditor::ClearWhat::kSelectedOscillators);
  edit.selectedTrackMask = 0b111;
  edit.links.LinkSelectedTracks();
  for (const bool visible : {false, true}) edit.SetVisible(visible);
  edit.PlaceMidiItem(5, 0);
  EXPECT_TRUE(Items(0).empty());
  EXPECT_EQ(Items(1).size(), 1u);
  EXPECT_EQ(Items(2).size(), 1u);
}

TEST_F(ArrangementEditorTest, AnItemWithoutRoomOnALinkedTrackDoesntAppearThereLater) {
  Add(0, 2, 1);
  const ItemRef inTheWay = Add(1, 0, 4), elsewhere = Add(3, 8, 1);
  edit.selectedTrackMask = 0b11;
  edit.links.LinkSelectedTracks();
  edit.DeleteItem(inTheWay.track, inTheWay.item);
  Select({elsewhere});
  edit.MoveDraggedItemsToTrack(ItemDrag(edit, elsewhere, true), 3, 4);
  edit.clipboard.CopySelection();
  edit.clipboard.PasteSelection();
  edit.selectedTrackMask = 0b1100000;
  edit.links.LinkSelectedTracks();
  EXPECT_TRUE(Items(1).empty());
  Select({{0, 0}});
  edit.clipboard.CopySelection();
  edit.cursorBeat = 12;
  edit.clipboard.PasteSelection();
  EXPECT_EQ(Items(1).size(), 1u) << "what is pasted does";
}

TEST_F(ArrangementEditorTest, AnotherLinkedTrackBringsOldPartnersNothing) {
  const auto link = [&](int mask) {
    edit.selectedTrackMask = mask;
    edit.links.LinkSelectedTracks();
  };
  for (const int others : {0b10000, 0b11}) {  // one track, or a group whose number all get
    edit.Clear(ArrangementEditor::ClearWhat::kAllOscillators);
    link(others);
    Add(2, 2, 1);
    const ItemRef inTheWay = Add(3, 0, 4);
    link(0b1100);
    edit.DeleteItem(inTheWay.track, inTheWay.item);
    link(0b1100 | others);
    EXPECT_EQ(Items(others == 0b11 ? 0 : 4).size(), 1u);
    EXPECT_TRUE(Items(3).empty()) << others;
  }
}

// Whether or not their tracks share notes.
TEST_F(ArrangementEditorTest, AnOscillatorJoinsTheOneInFocusThatItIsConnectedTo) {
  synth.openProject = &edit;
  synth.panels.focusedOscillator = 0;
  synth.UpdateFocusGroup();
  const auto connect = [&](int targets) {
    synth.SendParameterValueFromUI(ParamIndex::Block(1, kSlotSendTo), targets / 255.0);
    edit.Idle();
    return synth.heldKeys.Focus();
  };
  synth.SendParameterValueFromUI(ParamIndex::Block(1, kSlotDfm), 1);
  EXPECT_EQ(connect(0), 0b1);
  EXPECT_EQ(connect(1), 0b11);
  edit.links.UnlinkTrackGroup(edit.tracks[0].linkGroup);
  EXPECT_EQ(connect(0), 0b1);
  EXPECT_EQ(connect(1), 0b11);
  synth.openProject = nullptr;
}

TEST_F(ArrangementEditorTest, AnUnsentEditSurvivesASoloANewTempoAndATimeSignature) {
  Add(0, 0, 4);
  Items(0)[0].start = 2;
  synth.HostSetParameter(ParamIndex::Block(3, kSlotSolo), 1);
  host.Render(256);
  synth.SetTempo(90);
  synth.SetTimeSignature(3, 4);
  edit.Edited();
  EXPECT_TRUE(edit.tracks[3].soloed);
  EXPECT_EQ(synth.project.tracks[0].items[0].start, 2);
  EXPECT_EQ(synth.project.timeSigNumerator, 3);
  EXPECT_EQ(synth.project.tempo, 90);
  EXPECT_TRUE(edit.tracks[3].soloed);
  // Any other change wins over it.
  Items(0)[0].start = 5;
  synth.SubmitProject({}, 0);
  edit.Edited();
  EXPECT_TRUE(Items(0).empty());
}

TEST_F(ArrangementEditorTest, AnotherSongHasOtherItemsTracksAndRegions) {
  Select({Add(1, 0, 4)});
  edit.transport.AddRegion(0, 4);
  edit.transport.PlayRegion(0);
  edit.selectedTrackMask = 0b11;  // of which the first sounds, and the second is active
  ProjectSnapshot other = synth.project;
  other.tracks[1].items[0].start = 8;
  synth.SubmitProject(other, 0);
  edit.TakeLoadedSong();
  EXPECT_EQ(Items(1)[0].start, 8);
  EXPECT_TRUE(edit.selectedItems.empty());
  EXPECT_EQ(edit.activeItem, -1);
  EXPECT_EQ(edit.selectedTrackMask, 1) << "the one that sounds";
  edit.transport.StartPlayback();
  host.Render(5 * 24000);
  EXPECT_GT(synth.transport.position, 4) << "all is played";
}

TEST_F(ArrangementEditorTest, WhatCantBeSavedIsRefused) {
  Add(0, 0, 4, std::vector<SeqNote>(100'000, SeqNote()));
  EXPECT_TRUE(messages.empty());
  Add(0, 4, 4, std::vector<SeqNote>(100'000, SeqNote()));
  ASSERT_EQ(messages.size(), 1u);
  EXPECT_EQ(messages[0], "An arrangement holds at most 131072 notes.");
  EXPECT_EQ(Items(0).size(), 1u);
  messages.clear();

  edit.regions = {{2, 14, std::string(63, 'x') + "ä"}, {12, 16, "late"}};
  edit.SetLengthBars(2);
  ASSERT_EQ(edit.regions.size(), 1u);
  EXPECT_EQ(edit.regions[0].end, 8);
  EXPECT_EQ(edit.regions[0].name, std::string(63, 'x'));
  ExpectStored();
}

TEST_F(ArrangementEditorTest, PointsStayApartAndSelected) {
  edit.AddAutomationLane(0, false);
  edit.SetActiveLane(0, 0);
  std::vector<AutomationPoint>& points = edit.ActiveLane()->points;
  points = {{1, 0.1f}, {0.5f, 0.2f}, {1, 0.3f}};
  edit.selectedPoints = {2};
  edit.SortActiveLanePoints();
  ASSERT_EQ(points.size(), 2u);
  EXPECT_EQ(points[1].value, 0.3f);
  EXPECT_EQ(edit.selectedPoints, std::set{1});

  PointDrag(edit).Move(edit, -3, 2);  // stops before its neighbour and at the top
  EXPECT_NEAR(points[1].beat, 0.501f, 1e-5);
  EXPECT_EQ(points[1].value, 1);

  LaneStroke stroke(0.25f);
  stroke.DrawTo(edit, 3, 0);
  stroke.DrawTo(edit, 0.1f, 1.5f);
  EXPECT_EQ(points.size(), 2u);  // all that it passed over is gone
  EXPECT_EQ(points[0].beat, 0);
  EXPECT_EQ(points[0].value, 1);
  EXPECT_EQ(edit.selectedPoints.size(), 2u);
}

TEST_F(ArrangementEditorTest, DragsMoveAllOrNoneAndTakeAutomationAlong) {
  Add(0, 0.5f, 1);
  Add(0, 4, 2);
  edit.tracks[0].lanes = {{0, "", {{4, 0.1f}, {6, 0.2f}, {8, 0.3f}}, false}};
  Select({{0, 0}, {0, 1}});
  const ItemDrag drag(edit, {0, 1}, true);
  drag.Move(edit, -2);
  EXPECT_EQ(Items(0)[0].start, 0);
  EXPECT_EQ(Items(0)[1].start, 3.5f);
  EXPECT_EQ(edit.tracks[0].lanes[0].points[1].beat, 5.5f);
  EXPECT_EQ(edit.tracks[0].lanes[0].points[2].beat, 8);
  drag.Move(edit, 0);
  EXPECT_EQ(edit.tracks[0].lanes[0].points[0].beat, 4);
  edit.MoveDraggedItemsToTrack(drag, 0, 8);
  EXPECT_EQ(Items(0).size(), 2u);
  edit.MoveDraggedItemsToTrack(drag, 0, 7);
  EXPECT_EQ(Items(7).size(), 2u);
  EXPECT_EQ(edit.selectedItems.size(), 2u);
}

TEST_F(ArrangementEditorTest, AnEdgeCutsOrStretchesFromWhatWasAtThePress) {
  Select({Add(0, 4, 4, {{0, 1, 60}, {2, 1, 62}})});
  ItemDrag drag(edit, {0, 0}, false);
  const auto left = ItemDrag::Edge::kLeft, right = ItemDrag::Edge::kRight;
  for (int i = 0; i < 3; ++i) drag.MoveEdge(edit, 4, right, ItemDrag::Resize::kStretch, 1);
  EXPECT_EQ(Items(0)[0].notes[1].start, 4);
  EXPECT_EQ(Items(0)[0].notes[1].length, 2);
  drag.MoveEdge(edit, 2.5f, left, ItemDrag::Resize::kLength, 1);
  ASSERT_EQ(Items(0)[0].notes.size(), 1u);
  EXPECT_EQ(Items(0)[0].notes[0].length, 0.5f);
  drag.MoveEdge(edit, -9, right, ItemDrag::Resize::kLength, 1);
  EXPECT_EQ(Items(0)[0].length, 1);
}

TEST_F(ArrangementEditorTest, WhatPassesTheEndStaysThereWhenItIsDragged) {
  Select({Add(0, 12, 8)});
  edit.SetActiveLane(0, 0);
  const float start = Items(0)[0].start = edit.lengthBeats + 2;
  ItemDrag drag(edit, {0, 0}, false);
  drag.Move(edit, 0.25f);
  EXPECT_EQ(Items(0)[0].start, start);
  drag.MoveEdge(edit, 0.25f, ItemDrag::Edge::kRight, ItemDrag::Resize::kLength, 1);
  EXPECT_EQ(Items(0)[0].length, 8);
  drag.Move(edit, -4);
  EXPECT_EQ(Items(0)[0].start, start - 4);
}

TEST_F(ArrangementEditorTest, MirrorMovesCopiesToo) {
  edit.selectedTrackMask = 0b11;
  edit.links.LinkSelectedTracks();
  edit.PlaceMidiItem(0, 0);
  edit.PlaceMidiItem(0, 6);
  for (const std::vector<ItemRef>& chosen :
       {std::vector<ItemRef>{{0, 0}, {0, 1}}, {{0, 0}, {0, 1}, {1, 0}, {1, 1}}}) {
    const float first = Items(0)[0].start;
    Select(chosen);
    edit.MirrorItems();
    EXPECT_EQ(Items(0)[0].start, 6 - first);
    for (size_t i : {0, 1}) EXPECT_EQ(Items(1)[i].start, Items(0)[i].start);
  }
}

TEST_F(ArrangementEditorTest, WhatAConnectionCopiesGoesBackWithIt) {
  synth.openProject = &edit;
  Add(0, 0, 4, {{.pitch = 60}});
  Add(1, 4, 4, {{.pitch = 67}});
  edit.Idle();
  const auto turn = [this](int slot, double value) {
    synth.SendParameterValueFromUI(ParamIndex::Block(1, slot), value);
  };
  const auto count = [&] {
    edit.Idle();
    return Items(0).size() + Items(1).size();
  };
  turn(kSlotSendTo, 1 / 255.0);
  const ProjectSnapshot before = synth.project;
  const std::function<void()> connects[] = {
      [&] { turn(kSlotDfm, 1); },
      [&] {
        synth.OnPressBegins();
        turn(kSlotAm, 1);
        EXPECT_EQ(count(), 2u) << "the hand may still change its mind";
        synth.OnPressEnds();
      },
      [&] {
        const int blend = ParamIndex::Block(1, kSlotBlend);
        synth.BeginInformHostOfParamChangeFromUI(blend);
        synth.EditParam(blend, 2);
        EXPECT_EQ(count(), 2u);
        synth.EndInformHostOfParamChangeFromUI(blend);
      },
      [&] {
        synth.RecordCompoundEdit([&] { synth.EditParam(ParamIndex::Block(1, kSlotAfm), 1); });
      }};
  for (const auto& connect : connects) {
    const size_t steps = synth.history.UndoStack().size();
    connect();
    EXPECT_EQ(count(), 4u);
    EXPECT_EQ(synth.history.UndoStack().size(), steps + 1);
    EXPECT_TRUE(synth.history.Undo());
    EXPECT_EQ(count(), 2u);
    EXPECT_TRUE(synth.project == before);
    EXPECT_TRUE(synth.history.Redo());
    EXPECT_EQ(count(), 4u);
    EXPECT_TRUE(synth.history.Undo());
    EXPECT_EQ(count(), 2u);
  }
  synth.openProject = nullptr;
}

TEST_F(ArrangementEditorTest, WhatComesToLinkedTracksComesToAllOfThem) {
  edit.selectedTrackMask = 0b110;
  edit.links.LinkSelectedTracks();
  edit.PlaceMidiItem(1, 8);

  Select({Add(5, 0, 4, kOneNote)});
  const ItemDrag drag(edit, {5, 0}, true);
  edit.MoveDraggedItemsToTrack(drag, 5, 1);
  ASSERT_EQ(Items(2).size(), 2u);
  EXPECT_EQ(Items(2)[1].notes.size(), 1u);
  EXPECT_EQ(Items(2)[1].linkId, Items(1)[0].linkId);
  EXPECT_EQ(edit.selectedItems, (std::vector<ItemRef>{{1, 0}}));

  MidiFileData file;
  file.tracks.resize(1);
  file.tracks[0].notes = {{0, 1, 64}, {2, 1, 65}};
  file.tracks[0].endBeat = 3;
  file.tempo = 90;
  file.numerator = 3;
  edit.ImportMidiTracks(file, {2});
  for (int t : {1, 2}) {
    ASSERT_EQ(Items(t).size(), 1u);
    EXPECT_EQ(Items(t)[0].notes.size(), 2u);
  }
  EXPECT_NE(Items(1)[0].linkId, 0);
  EXPECT_TRUE(messages.empty());
  EXPECT_EQ(synth.settings.masterTempo, 90);
  EXPECT_EQ(edit.timeSigNumerator, 3);
  EXPECT_TRUE(Undo());
  EXPECT_EQ(Items(1).size(), 2u);
  EXPECT_EQ(synth.settings.masterTempo, 120);
  EXPECT_EQ(edit.timeSigNumerator, 4);

  file.tracks[0].endBeat = 600;
  edit.ImportMidiTracks(file, {2});
  EXPECT_EQ(messages.size(), 1u);  // its ending is left out
}

TEST_F(ArrangementEditorTest, AFileOfFourSecondsIsAClipOfEightBeats) {
  const ScratchFolder folder;
  iplug::WavWriter file(folder / "clip.wav", 48000, 1, iplug::WavWriter::Format::Float32);
  const std::vector<float> samples(4 * 48000, 0.25f);
  file.Write(samples.data(), samples.size());
  ASSERT_TRUE(file.Close());
  const auto finishReading = [&] {
    while (iplug::BackgroundWork::IsUnderWay()) std::this_thread::yield();
    edit.Idle();
  };
  const int track = edit.AddAudioTrack();
  edit.PlaceAudioClip(track, 5.3f, folder / "clip.wav");
  finishReading();
  ASSERT_EQ(Items(track).size(), 1u);
  EXPECT_EQ(Items(track)[0].start, 5);
  EXPECT_EQ(Items(track)[0].length, 8);
  edit.transport.StartPlayback();
  host.Render(24000 * 5);
  EXPECT_GT(host.Render(24000).Peak(), 0.05);

  edit.PlaceAudioClip(kMicTrack, 0, folder / "clip.wav");
  EXPECT_TRUE(Undo());  // of something else
  finishReading();
  EXPECT_EQ(Items(kMicTrack).size(), 1u);

  edit.PlaceAudioClip(kMicTrack, 0, folder / "clip.wav");
  synth.SubmitProject({}, 0);  // another sound is loaded before the file is read
  finishReading();
  EXPECT_TRUE(Items(kMicTrack).empty());
}

TEST_F(ArrangementEditorTest, ClearingOscillatorsIsOneStep) {
  Add(0, 0, 4, kOneNote);
  Add(1, 0, 4);
  const int cutoff = ParamIndex::Block(0, kSlotCutoff);
  synth.SendParameterValueFromUI(cutoff, 0.3);
  const size_t before = synth.history.UndoStack().size();
  edit.SelectTrack(0, false, false);
  edit.Clear(ArrangementEditor::ClearWhat::kSelectedOscillators);
  EXPECT_TRUE(Items(0).empty());
  EXPECT_EQ(Items(1).size(), 1u);
  EXPECT_NE(synth.GetParam(cutoff)->Normalized(), 0.3);
  EXPECT_EQ(synth.history.UndoStack().size(), before + 1);
  EXPECT_TRUE(Undo());
  EXPECT_EQ(Items(0).size(), 1u);
  EXPECT_NEAR(synth.GetParam(cutoff)->Normalized(), 0.3, 1e-6);
}

// Makes all kinds of edits by chance.
class RandomEdits {
 public:
  RandomEdits(ArrangementEditor& edit, unsigned seed) : mEdit(edit), mDice(seed) {}

  void Make() {
    mEdit.selectedItems.clear();
    for (int i = Dice(3); i > 0; --i) SelectAny();
    mEdit.cursorBeat = float(Dice(160)) / 10;
    const int track = Dice(int(mEdit.tracks.size()));
    switch (Dice(24)) {
      case 0:
      case 1:
      case 2:
        return mEdit.PlaceMidiItem(track, mEdit.cursorBeat);
      case 3:
        return EditNotes();
      case 4:
        return Drag();
      case 5:
        return mEdit.SplitAtCursor();
      case 6:
        return mEdit.JoinSelection();
      case 7:
        return mEdit.MirrorItems();
      case 8:
        return mEdit.DeleteSelection({0, 512});
      case 9:
        return mEdit.clipboard.CopySelection();
      case 10:
      case 11:
        return mEdit.clipboard.PasteSelection();
      case 12:
        mEdit.selectedTrackMask = Dice(256);
        return mEdit.links.LinkSelectedTracks();
      case 13:
        return mEdit.links.UnlinkTrackGroup(mEdit.tracks[size_t(track)].linkGroup);
      case 14:
        if (mEdit.tracks.size() < 14) mEdit.AddAudioTrack();
        return;
      case 15:
        return mEdit.DeleteAudioTrack(track);
      case 16:
        return AddClip(track);
      case 17:
        return mEdit.ToggleMute(track);
      case 18:
        return mEdit.transport.AddRegion(mEdit.cursorBeat, mEdit.cursorBeat + 1);
      case 19:
        return mEdit.transport.RemoveRegion(Dice(3));
      case 20:
        if (mEdit.tracks[size_t(track)].lanes.size() < 5) mEdit.AddAutomationLane(track);
        return mEdit.Edited();
      case 21:
        return mEdit.DeleteAutomationLane(track, Dice(3));
      case 22:
        return mEdit.SetLengthBars(2 + Dice(5));
      default:
        return mEdit.links.UnlinkActiveItem();
    }
  }

 private:
  int Dice(int sides) { return int(mDice() % unsigned(sides)); }

  void SelectAny() {
    const int track = Dice(int(mEdit.tracks.size()));
    const int items = int(mEdit.tracks[size_t(track)].items.size());
    if (items > 0) mEdit.SelectItem(track, Dice(items));
  }

  void EditNotes() {
    if (!mEdit.OpenNoteEditor(mEdit.activeTrack, mEdit.activeItem)) return;
    SeqNote note;
    note.pitch = Dice(128);
    note.length = 0.25f;
    mEdit.ActiveItem()->notes.push_back(note);
    mEdit.FinishNoteEdit();
    mEdit.CloseNoteEditor();
  }

  void AddClip(int track) {
    if (!mEdit.IsAudioTrack(track)) return;
    SeqItem clip;
    clip.start = mEdit.cursorBeat;
    clip.filePath = "/no/such.wav";
    mEdit.AddClip(track, clip);
  }

  void Drag() {
    if (!mEdit.ActiveItem()) return;
    mEdit.BeginDrag();
    const ItemDrag drag(mEdit, {mEdit.activeTrack, mEdit.activeItem}, true);
    for (int i = 0; i < 3; ++i) drag.Move(mEdit, float(Dice(16) - 8));
    const int from = mEdit.activeTrack;
    if (Dice(3) == 0) mEdit.MoveDraggedItemsToTrack(drag, from, Dice(11));
    mEdit.Edited();
    mEdit.EndDrag();
  }

  ArrangementEditor& mEdit;
  std::mt19937 mDice;
};

TEST_F(ArrangementEditorTest, UndoTakesTheLast256StepsBackExactly) {
  RandomEdits edits(edit, 7);
  std::vector<ProjectSnapshot> states;  // after each step
  for (int i = 0; i < 2000; ++i) {
    edits.Make();
    if (states.empty() || !synth.project.HasSameContent(states.back())) {
      states.push_back(synth.project);
    }
  }
  std::erase_if(messages,
                [](const std::string& text) { return text.starts_with("There is no room"); });
  ExpectStored();
  ASSERT_GT(states.size(), 1000u);
  for (int step = 0; step < 256; ++step) {
    states.pop_back();
    ASSERT_TRUE(Undo()) << step;
    ASSERT_TRUE(synth.project.HasSameContent(states.back())) << step;
  }
  EXPECT_FALSE(Undo());
}

// While it plays, a lane solos the first track.
class SoloLaneTest : public ArrangementEditorTest {
 protected:
  void Play() {
    edit.tracks[0].lanes = {{ParamIndex::Block(0, kSlotSolo), "", {{0, 1}}, false}};
    edit.Edited();
    edit.transport.StartPlayback();
    Pass();
    ASSERT_TRUE(edit.tracks[0].soloed);
  }
  void Stop() {
    edit.transport.StopPlayback();
    Pass();
  }
  void Pass() {
    host.Render(24000);
    edit.Idle();
  }
  const iplug::IParam& solo = *synth.GetParam(ParamIndex::Block(0, kSlotSolo));
};

TEST_F(SoloLaneTest, UndoLeavesWhatItSoloedAlone) {
  Play();
  Add(1, 8, 4, kOneNote);
  Stop();
  EXPECT_FALSE(edit.tracks[0].soloed);
  for (bool redo : {false, true}) {
    EXPECT_TRUE(redo ? synth.history.Redo() : Undo());
    Pass();
    EXPECT_FALSE(synth.project.tracks[0].soloed) << redo;
    EXPECT_EQ(solo.OwnValue(), 0) << redo;
  }
}

TEST_F(SoloLaneTest, UndoOfAClickOnItsSoloBringsBackWhatTheHandHadSet) {
  for (const bool hadSoloed : {false, true}) {
    if (hadSoloed) edit.ToggleSolo(0);
    Play();
    edit.ToggleSolo(0);
    EXPECT_EQ(solo.OwnValue(), 0);
    Pass();
    EXPECT_TRUE(solo.Bool());
    EXPECT_TRUE(Undo());
    Stop();
    EXPECT_EQ(solo.OwnValue(), hadSoloed);
    EXPECT_EQ(solo.Bool(), hadSoloed);
  }
}

TEST_F(ArrangementEditorTest, ALaneIsCalledAsItsMacroIsNow) {
  const AutomationLane& lane = edit.tracks[kGlobalTrack].lanes[0];
  EXPECT_EQ(edit.LaneName(lane), "Macro 1");
  synth.SetMacroName(0, "Air");
  EXPECT_EQ(edit.LaneName(lane), "Air");
}

TEST_F(ArrangementEditorTest, ANewLaneMovesNothingWhateverItIsFor) {
  const int volume = ParamIndex::Block(0, kSlotVolume), tune = ParamIndex::Block(0, kSlotTune);
  ASSERT_TRUE(edit.AddAutomationLane(0));
  AutomationLane& lane = edit.tracks[0].lanes[0];
  EXPECT_EQ(lane.ValueAt(4), 1);  // an open filter
  edit.SetLaneTarget(0, 0, volume);
  EXPECT_FLOAT_EQ(lane.ValueAt(4), float(synth.GetParam(volume)->Normalized()));
  lane.points[1].value = 0.8f;
  edit.SetLaneTarget(0, 0, tune);
  EXPECT_EQ(lane.points[1].value, 0.8f);
}

}  // namespace
}  // namespace zarvine
