#include <thread>

#include "sequencer/gestures/OpenArrangement.h"

namespace zarvine {
namespace {

class SeqDrawingTest : public OpenArrangement {
 protected:
  bool IsWritten(Point at, const std::string& text) {
    const std::vector<std::string> texts = editor.TextsAt(at);
    return std::find(texts.begin(), texts.end(), text) != texts.end();
  }
};

TEST_F(SeqDrawingTest, ShowsItemsAndTheirNotes) {
  Tap(At(0, 2.3f));
  EXPECT_TRUE(IsWritten(At(0, 2.5f), "MIDI..."));
  edit.ActiveItem()->notes = {{0, 0.5f, 61}};
  edit.Edited();
  EXPECT_TRUE(IsWritten(At(0, 2.5f), "C#4"));
  TapTwice(At(0, 2.3f));
  ASSERT_TRUE(edit.noteEditorOpen);
  const IRECT& title = view.Layout().titleRect;
  EXPECT_TRUE(IsWritten({title.L + 20, title.CentreY()}, "OSC 1 / MIDI NOTES"));
  EXPECT_TRUE(IsWritten(AtNote(61, 0.25f), "C#4"));
}

TEST_F(SeqDrawingTest, NamesClipsWhoseFileIsMissing) {
  SeqItem clip;
  clip.length = 8;
  clip.filePath = "/nowhere/rain.wav";
  edit.AddClip(kMicTrack, clip);
  ScrollDown();
  const auto isNamed = [&] {
    editor.Advance(20);
    return IsWritten(At(kMicTrack, 4), "Missing File: rain.wav");
  };
  for (int i = 0; i < 500 && !isNamed(); ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(2));  // while it is looked for
  }
  EXPECT_TRUE(isNamed());
}

TEST_F(SeqDrawingTest, TellsThatTheChosenOscillatorIsOff) {
  edit.SelectTrack(2, false, false);
  view.ArrangementChanged();
  const std::string text = "OSC 3 IS OFF - DOUBLE-CLICK ITS NAME TO SWITCH IT ON";
  const Point middle{(view.Layout().TimelineLeft() + view.Layout().TimelineRight()) / 2,
                     At(2, 0).y};
  EXPECT_TRUE(IsWritten(middle, text));
  synth.EditParam(ParamIndex::Block(2, kSlotOscOn), 1);
  editor.Advance(20);
  EXPECT_FALSE(IsWritten(middle, text));
}

// What nobody told of isn't seen, however long it plays: only what moves is drawn.
TEST_F(SeqDrawingTest, PlaysWithoutDrawingTheArrangementAnew) {
  const IRECT mute = view.Layout().TrackButtonRect(view.Layout().HeaderRect(3), kHeaderMute);
  const float scale = editor.Graphics().TotalScale();
  const auto ground = [&] {
    return editor.Pixels().At(int((mute.L + 4) * scale), int((mute.T + 4) * scale));
  };
  edit.transport.StartPlayback();
  editor.Advance(100);
  const uint32_t before = ground();
  const float from = edit.cursorBeat;
  edit.tracks[3].muted = true;
  for (int frame = 0; frame < 100; ++frame) {
    host.Render(960);
    editor.Advance(20);
  }
  EXPECT_GT(edit.cursorBeat, from + 3);
  EXPECT_EQ(ground(), before);
  view.ArrangementChanged();
  editor.Advance(20);
  EXPECT_NE(ground(), before);
}

}  // namespace
}  // namespace zarvine
