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

}  // namespace
}  // namespace zarvine
