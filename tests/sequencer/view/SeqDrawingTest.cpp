#include <thread>

#include "sequencer/gestures/OpenArrangement.h"
#include "support/MediaFiles.h"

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

TEST_F(SeqDrawingTest, SaysWhyAClipIsNotHeard) {
  MakeMediaFile(user / "rain.ogg", "-f lavfi -i sine -af atrim=end_sample=0 -c:a libvorbis");
  ScrollDown();
  const std::pair<std::string, std::string> clips[] = {
      {"/nowhere/rain.wav", "Missing File: rain.wav"}, {user / "rain.ogg", "No Sound: rain.ogg"}};
  for (const auto& [path, label] : clips) {
    SeqItem clip;
    clip.length = 8;
    clip.filePath = path;
    edit.tracks[size_t(kMicTrack)].items.clear();
    edit.AddClip(kMicTrack, clip);
    const auto isNamed = [&, &text = label] {
      editor.Advance(20);
      return IsWritten(At(kMicTrack, 4), text);
    };
    for (int i = 0; i < 500 && !isNamed(); ++i) {
      std::this_thread::sleep_for(std::chrono::milliseconds(2));  // while it is looked for
    }
    EXPECT_TRUE(isNamed()) << label;
  }
}

// As after the import of a song for more oscillators than are on.
TEST_F(SeqDrawingTest, TellsThatAnOscillatorIsOffAndSwitchesItOn) {
  for (const int track : {0, 2}) {
    SeqItem& item = edit.tracks[size_t(track)].items.emplace_back();
    item.length = 16;
    item.notes = {{0, 16, 60}};
  }
  edit.Edited();
  edit.transport.StartPlayback();
  host.Render(4800);
  editor.Advance(20);
  EXPECT_TRUE(edit.tracks[0].sounding);
  EXPECT_FALSE(edit.tracks[2].sounding);
  EXPECT_FALSE(edit.tracks[2].items[0].sounding);

  const auto button = [&](int track) {
    const auto& targets = view.Layout().switchOnTargets;
    const auto found = std::find_if(targets.begin(), targets.end(),
                                    [&](const auto& target) { return target.track == track; });
    return found == targets.end() ? IRECT() : found->rect;
  };
  EXPECT_TRUE(button(0).IsAbsent());
  const Point at = MiddleOf(button(2));
  EXPECT_EQ(view.HintIdAt(at.x, at.y), 52078);
  EXPECT_TRUE(IsWritten(at, "OFF - SWITCH ON"));
  Tap(at);
  host.Render(4800);
  editor.Advance(20);
  EXPECT_EQ(synth.ParamValue(ParamIndex::Block(2, kSlotOscOn)), 1);
  EXPECT_TRUE(edit.tracks[2].sounding);
  EXPECT_TRUE(button(2).IsAbsent());
  EXPECT_FALSE(IsWritten(at, "OFF - SWITCH ON"));

  Undo();
  EXPECT_EQ(synth.ParamValue(ParamIndex::Block(2, kSlotOscOn)), 0);
  EXPECT_FALSE(button(2).IsAbsent());
  EXPECT_EQ(Items(2).size(), 1u);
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
