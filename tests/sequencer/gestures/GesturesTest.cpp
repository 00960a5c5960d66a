#include <chrono>
#include <filesystem>
#include <thread>

#include "media/SampleFolders.h"
#include "persistence/History.h"
#include "sequencer/gestures/OpenArrangement.h"
#include "support/Sound.h"

namespace zarvine {
namespace {

using Gestures = OpenArrangement;

TEST_F(Gestures, ATapMakesAnItemAndItsNotesAreHeard) {
  Tap(At(0, 2.3f));
  ASSERT_EQ(Items(0).size(), 1u);
  EXPECT_EQ(Items(0)[0].start, 2);
  EXPECT_EQ(Items(0)[0].length, 1);

  TapTwice(At(0, 2.5f));
  ASSERT_TRUE(edit.noteEditorOpen);
  editor.Click(AtNote(60, 0.3f));
  EXPECT_GT(host.Render(4800).Peak(0), 0.01);  // the new note is heard
  editor.Advance(500);
  ASSERT_EQ(Items(0)[0].notes.size(), 1u);
  const SeqNote note = Items(0)[0].notes[0];
  EXPECT_EQ(note.pitch, 60);
  EXPECT_EQ(note.velocity, 100);
  EXPECT_LT(note.start, 0.5f);

  Tap(MiddleOf(view.Layout().doneButtonRect));
  EXPECT_FALSE(edit.noteEditorOpen);
  host.Render(96000);  // it fades
  EXPECT_LT(host.Render(4800).Peak(0), 1e-4);
  editor.Click(MiddleOf(view.Layout().playButtonRect));
  EXPECT_GT(host.Render(96000).Peak(0), 0.01);

  Undo();
  EXPECT_TRUE(Items(0)[0].notes.empty());
  Undo();
  EXPECT_TRUE(Items(0).empty());
}

TEST_F(Gestures, NotesDrawnWithSwingFollowOneAnother) {
  synth.HostSetParameter(kParamMasterSwing, 0.5);
  Tap(At(0, 2.3f));
  TapTwice(At(0, 2.5f));
  const float grid = edit.GridStep();
  for (const float step : {0.0f, 1.3f, 2.0f, 3.3f}) Tap(AtNote(60, (step + 0.05f) * grid));
  const std::vector<SeqNote>& notes = Items(0)[0].notes;
  ASSERT_EQ(notes.size(), 4u);
  for (size_t i = 1; i < notes.size(); ++i) {
    EXPECT_LE(notes[i - 1].start + notes[i - 1].length, notes[i].start);
  }
}

TEST_F(Gestures, ItemsAreMovedResizedAndDeletedEachInOneStep) {
  Tap(At(0, 2.3f));
  Drag(At(0, 2.4f), At(0, 6.4f));
  EXPECT_EQ(Items(0)[0].start, 6);
  Drag(At(0, 6.4f), At(3, 6.4f));  // to another track
  ASSERT_TRUE(Items(0).empty());
  ASSERT_EQ(Items(3).size(), 1u);

  editor.Move(At(3, 6.9f));  // the tools go to the end that is nearer
  const Point handle = MiddleOf(view.Layout().lengthHandleRect);
  const float beat = view.Layout().PixelsPerBeat();
  Drag(handle, {handle.x + 2 * beat, handle.y});
  EXPECT_EQ(Items(3)[0].length, 3);
  Undo();
  EXPECT_EQ(Items(3)[0].length, 1);
  Undo();
  EXPECT_EQ(Items(0)[0].start, 6);
  Undo();
  EXPECT_EQ(Items(0)[0].start, 2);

  Tap(At(0, 2.4f));
  editor.KeyDown(iplug::IKeyPress::kDelete);
  EXPECT_TRUE(Items(0).empty());
}

TEST_F(Gestures, NotesAreMovedStretchedAndDeleted) {
  Tap(At(0, 0.3f));
  TapTwice(At(0, 0.5f));
  Tap(AtNote(60, 0.02f));
  const float grid = edit.GridStep();
  Drag(AtNote(60, grid / 3), AtNote(62, 0.5f + grid / 3));
  Tap(AtNote(62, 0.5f - grid / 3));  // begins there, too: one note is enough
  ASSERT_EQ(Items(0)[0].notes.size(), 1u);
  EXPECT_EQ(Items(0)[0].notes[0].pitch, 62);
  EXPECT_FLOAT_EQ(Items(0)[0].notes[0].start, 0.5f);

  const float end = 0.5f + grid;
  Drag(AtNote(62, end - 0.01f), AtNote(62, end + 0.24f));
  EXPECT_FLOAT_EQ(Items(0)[0].notes[0].length, grid + 0.25f);
  Drag(AtNote(61, 0.3f), AtNote(63, 0.9f), 300);  // a frame
  EXPECT_EQ(edit.selectedNotes, std::vector<int>{0});
  TapTwice(AtNote(62, 0.55f));
  EXPECT_TRUE(Items(0)[0].notes.empty());
}

TEST_F(Gestures, ASelectSweepGoesOnOverTheKeys) {
  Tap(At(0, 0.3f));
  edit.ActiveItem()->notes = {{0, 0.25f, 60}, {0.5f, 0.25f, 61}, {0.75f, 0.25f, 61}, {0, 1, 65}};
  edit.Edited();
  TapTwice(At(0, 0.5f));
  Tap(MiddleOf(view.Layout().selectButtonRect));
  const float keys = view.Layout().TimelineLeft() - 10;
  const Point grid = AtNote(59, 0.1f), from{keys, AtNote(60, 0).y}, to{keys, AtNote(62, 0).y};
  for (size_t selected : {3u, 0u}) {
    editor.Press(grid);
    for (Point at : {Point{keys, grid.y}, from, to, Point{grid.x, to.y}}) editor.Drag(at);
    editor.Release(to);
    EXPECT_EQ(edit.NotesToEdit().size(), selected);
  }
}

TEST_F(Gestures, TheRulerSeeksAndDrawsTheLoop) {
  Tap(OnRuler(5.2f));
  EXPECT_EQ(edit.cursorBeat, 5);
  Drag(OnRuler(3.3f), OnRuler(1.2f));
  EXPECT_EQ(edit.loopStart, 1);
  EXPECT_EQ(edit.loopEnd, 4);
  EXPECT_EQ(synth.project.loopEnd, 4);
  Drag(OnRuler(6.2f), OnRuler(6.2f), 400);  // held, but not moved
  EXPECT_EQ(edit.loopStart, 6);
  EXPECT_EQ(edit.loopEnd, 7);
  Tap(MiddleOf(view.Layout().addRegionButtonRect));
  EXPECT_EQ(edit.regions.size(), 1u);
  Tap(MiddleOf(view.Layout().removeLoopButtonRect));
  EXPECT_FALSE(edit.HasLoop());
  Undo();
  EXPECT_TRUE(edit.HasLoop());
}

TEST_F(Gestures, TheWheelScrollsAndZoomsAndASwipePans) {
  const Point middle = At(1, 8);
  view.OnMouseWheel(middle.x, middle.y, {.C = true}, 10);
  EXPECT_NEAR(view.Layout().BeatToX(8), middle.x, 0.1f);
  const float zoom = edit.zoom.zoomX, scroll = edit.zoom.scrollBeat;
  EXPECT_GT(zoom, 3);
  Drag(At(2, 8), {At(2, 8).x - 100, At(2, 8).y});
  EXPECT_NEAR(edit.zoom.scrollBeat, scroll + 100 / view.Layout().PixelsPerBeat(), 0.01f);
  EXPECT_TRUE(Items(2).empty());
}

TEST_F(Gestures, TwoFingersZoomTheWayTheyLie) {
  const float rows = edit.zoom.laneZoom;
  EXPECT_TRUE(editor.Pinch(At(1, 8), 2, 0));
  EXPECT_NEAR(edit.zoom.zoomX, 2, 0.01f);
  EXPECT_EQ(edit.zoom.laneZoom, rows);
  EXPECT_TRUE(editor.Pinch(At(1, 8), 2, 90));
  EXPECT_NEAR(edit.zoom.zoomX, 2, 0.01f);
  EXPECT_GT(edit.zoom.laneZoom, rows * 1.5f);
}

TEST_F(Gestures, TwoTapsOfAFingerOpenAnItem) {
  const Mod finger = TestEditor::Touch(1);
  Tap(At(0, 0.3f), finger);
  editor.Click(At(0, 0.5f), finger);
  editor.Advance(100);
  editor.Click(At(0, 0.5f), finger);
  EXPECT_TRUE(edit.noteEditorOpen);
}

TEST_F(Gestures, ADoubleClickOpensAnItemThatItsHandlesCover) {
  Tap(At(0, 0.3f));
  edit.ActiveItem()->length = 12;
  edit.Edited();
  editor.Move(At(0, 0.2f));  // they come there, and have no room beside it
  const Point handle = MiddleOf(view.Layout().lengthHandleRect);
  EXPECT_NE(view.Layout().ItemAt(handle.x, handle.y), nullptr);
  TapTwice(handle);
  EXPECT_TRUE(edit.noteEditorOpen);
}

TEST_F(Gestures, CurvesAreDrawnAndTheirPointsMoved) {
  const auto button = [&](SeqHeaderButtonKind kind) {
    for (const HeaderButtonTarget& target : view.Layout().headerButtonTargets) {
      if (target.track == 0 && target.kind == kind) return MiddleOf(target.rect);
    }
    return Point{};
  };
  const auto& lanes = synth.project.tracks[0].lanes;
  const auto at = [&](float beat, float value) {
    const IRECT lane = view.Layout().LaneRect(0, 0);
    return Point{view.Layout().BeatToX(beat), view.Layout().LaneValueToY(lane, value)};
  };
  Tap(button(kHeaderEnvelopes));
  ASSERT_EQ(lanes.size(), 1u);
  const size_t count = lanes[0].points.size();
  const float value = lanes[0].ValueAt(4);
  const Point away = at(4, value > 0.5f ? 0.1f : 0.9f);
  Tap(away);  // on the curve, wherever the tap was
  ASSERT_EQ(lanes[0].points.size(), count + 1);
  EXPECT_FLOAT_EQ(lanes[0].ValueAt(4), value);
  Drag(at(4, value), at(6, 0.5f));
  EXPECT_NEAR(lanes[0].ValueAt(6), 0.5f, 0.02f);
  TapTwice(at(6, 0.5f));
  EXPECT_EQ(lanes[0].points.size(), count);
  Tap(button(kLaneDraw));
  Drag(at(8, 0.2f), at(10, 0.8f));
  EXPECT_NEAR(lanes[0].ValueAt(9), 0.5f, 0.05f);
  Undo();
  EXPECT_EQ(lanes[0].points.size(), count);
}

TEST_F(Gestures, LengthAndRegionsAreTyped) {
  Tap(MiddleOf(view.Layout().lengthButtonRect));
  editor.Type("8");
  editor.KeyDown(iplug::IKeyPress::kEnter);
  editor.Advance(50);
  EXPECT_EQ(synth.project.length, 32);

  Drag(OnRuler(4.1f), OnRuler(7.9f));
  Tap(MiddleOf(view.Layout().addRegionButtonRect));
  view.menus.EditRegionText(0);
  editor.Type("  Chorus ");
  editor.KeyDown(iplug::IKeyPress::kEnter);
  editor.Advance(50);
  ASSERT_EQ(synth.project.regions.size(), 1u);
  EXPECT_EQ(synth.project.regions[0].name, "Chorus");

  const Point region{view.Layout().BeatToX(6), view.Layout().rulerRect.T + 10};
  editor.Press(region);
  editor.Advance(400);
  EXPECT_TRUE(editor.Graphics().PopupOwner());  // held, its menu opens
}

TEST_F(Gestures, ClipsArePlacedAndSlide) {
  Sound wave{.channels = {std::vector<double>(96000, 0.25)}};
  const std::string path = synth.sampleFolders.userSamples + "/tone.wav";
  std::filesystem::create_directories(synth.sampleFolders.userSamples);
  ASSERT_TRUE(wave.SaveWav(path));
  ScrollDown();
  Tap(At(kMicTrack, 4.3f));
  EXPECT_TRUE(editor.Graphics().PopupOwner());  // asks for a file
  editor.KeyDown(iplug::IKeyPress::kEscape);
  editor.Advance(500);
  EXPECT_FALSE(view.IsHidden());  // only the menu has closed
  edit.PlaceAudioClip(kMicTrack, 4.3f, path);
  for (int i = 0; i < 200 && Items(kMicTrack).empty(); ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(5));  // another thread reads the file
    editor.Advance(20);
  }
  ASSERT_EQ(Items(kMicTrack).size(), 1u);
  EXPECT_EQ(Items(kMicTrack)[0].length, 4);  // beats

  const Point slide = MiddleOf(view.Layout().slideButtonRect);
  Drag(slide, {slide.x - view.Layout().PixelsPerBeat(), slide.y});
  EXPECT_NEAR(Items(kMicTrack)[0].offset, 1, 0.01f);
  Undo();
  EXPECT_EQ(Items(kMicTrack)[0].offset, 0);
  Tap(MiddleOf(view.Layout().reverseButtonRect));
  Drag(slide, {slide.x + view.Layout().PixelsPerBeat(), slide.y});
  EXPECT_NEAR(Items(kMicTrack)[0].offset, 1, 0.01f);  // the sound goes with the pointer
}

TEST_F(Gestures, AFrameSelectsItemsAndTheEraserTakesThem) {
  Tap(At(0, 0.3f));
  Tap(At(1, 2.3f));
  Tap(At(2, 4.3f));
  Drag(At(0, 1.6f), At(1, 3.6f), 300);
  EXPECT_EQ(edit.selectedItems, (std::vector<ItemRef>{{1, 0}}));
  Tap(MiddleOf(view.Layout().eraseButtonRect));
  Drag({At(0, 0.5f).x, At(0, 0).y}, At(2, 4.5f));
  EXPECT_TRUE(Items(0).empty());
  EXPECT_TRUE(Items(2).empty());
  Undo();  // the whole sweep
  EXPECT_EQ(Items(0).size(), 1u);
  EXPECT_EQ(Items(2).size(), 1u);
}

TEST_F(Gestures, UndoInTheMiddleOfADragTakesThatBackAlone) {
  Tap(At(0, 0.3f));
  editor.Press(At(0, 0.5f));
  editor.Drag(At(0, 5));
  EXPECT_TRUE(synth.history.Undo());
  editor.Drag(At(0, 7));
  editor.Release(At(0, 7));
  editor.Advance(50);
  ASSERT_EQ(Items(0).size(), 1u);
  EXPECT_EQ(Items(0)[0].start, 0);
  EXPECT_TRUE(synth.history.Redo());
  EXPECT_EQ(Items(0)[0].start, 5);
}

TEST_F(Gestures, ADoubleClickOrATurnOfTheWheelOnALevelIsOneStep) {
  for (int track : {0, kMicTrack}) {
    const auto level = [&] { return TrackLevel(edit, track); };
    if (track == kMicTrack) ScrollDown();
    const auto& targets = view.Layout().levelTargets;
    const auto target = std::find_if(targets.begin(), targets.end(), [&](const LevelTarget& other) {
      return other.track == track;
    });
    const IRECT bar = target->bar;
    const Point high{bar.CentreX(), bar.T + 2}, low{bar.CentreX(), bar.B - 2};
    const float untouched = level();
    Tap(high);
    const float before = level();
    EXPECT_NE(before, untouched);
    TapTwice(low);
    EXPECT_NEAR(level(), untouched, 0.01f);
    Undo();
    EXPECT_EQ(level(), before);
    for (int i = 0; i < 20; ++i) {
      editor.Wheel(high, -0.25f);
      editor.Advance(20);
    }
    EXPECT_NEAR(level(), before - 0.1f, 1e-4f);
    Undo();
    EXPECT_EQ(level(), before);
    editor.Wheel(high, -1, {.S = true, .sideways = true});  // two fingers look for a later bar
    EXPECT_EQ(level(), before);
  }
}

TEST_F(Gestures, ANoteThatItsItemCutsDoesNotJump) {
  Tap(At(0, 0.3f));
  edit.ActiveItem()->notes = {{0.25f, 2, 60}, {0.5f, 0.25f, 64}};
  edit.Edited();
  TapTwice(At(0, 0.5f));
  Drag(AtNote(60, 0.4f), AtNote(61, 0.4f));
  EXPECT_EQ(Items(0)[0].notes[0].start, 0.25f);
  EXPECT_EQ(Items(0)[0].notes[0].pitch, 61);
}

}  // namespace
}  // namespace zarvine
