/*
 * Plays notes from the letters of the computer keyboard and checks which notes begin and end. Key
 * presses go through the editor, and Take gives what was played since it was last asked: +48:127
 * is note 48 on at velocity 127, -48 its end. The base is the note of the letter A, and arrows, Z
 * and X move it.
 */
#include "ui/shell/ComputerKeyboard.h"

#include <gtest/gtest.h>

#include "ui/main/PlayedNotes.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

using iplug::IKeyPress;

class ComputerKeyboardTest : public testing::Test {
 protected:
  PlayedNotes notes;
  TestEditor& editor = notes.editor;
  int& base = notes.plugin.editor->computerKeyboard.base;
};

TEST_F(ComputerKeyboardTest, ARepeatedLetterPlaysOnce) {
  EXPECT_TRUE(editor.KeyDown('A', "a"));
  // A repeat is still taken as handled, though it plays nothing. The same goes for the second
  // release.
  EXPECT_TRUE(editor.KeyDown('A', "a"));
  EXPECT_TRUE(editor.KeyUp('A'));
  EXPECT_TRUE(editor.KeyUp('A'));
  EXPECT_EQ(notes.Take(), "+48:127 -48 ");
  EXPECT_FALSE(editor.KeyDown('Q', "q"));

  base = 120;
  // K is twelve above the base: 120 + 12 = 132, and MIDI ends at 127.
  EXPECT_TRUE(editor.KeyDown('K', "k"));  // beyond the last key
  EXPECT_TRUE(editor.KeyUp('K'));
  EXPECT_EQ(notes.Take(), "");
}

TEST_F(ComputerKeyboardTest, ALetterEndsTheNoteItBeganWhateverHasChanged) {
  editor.KeyDown('W', "w");
  notes.plugin.SetScale(0, 1);  // C major
  editor.KeyUp('W');
  EXPECT_EQ(notes.Take(), "+49:127 -49 ");

  editor.KeyDown('A', "a");
  editor.KeyDown('W', "w");  // the same key, in the scale
  // W holds the same note, 48, so the release of A must not end it.
  editor.KeyUp('A');
  EXPECT_EQ(notes.Take(), "+48:127 ");
  editor.KeyUp('W');
  EXPECT_EQ(notes.Take(), "-48 ");

  editor.KeyDown('D', "d");
  editor.Graphics().Key({.code = 'D', .text = "", .C = true}, true);  // Ctrl came in between
  EXPECT_EQ(notes.Take(), "+52:127 -52 ");

  editor.KeyDown('D', "d");
  // The base goes from 48 to 49 while D is held. Its release must still end 52, the note it began.
  editor.KeyDown(IKeyPress::kRight);
  editor.KeyUp('D');
  EXPECT_EQ(notes.Take(), "+52:127 -52 ");
}

// A German keyboard has Z where others have Y, a French one Q where others have A.
TEST_F(ComputerKeyboardTest, NotesAndOctavesGoByThePlacesOfTheKeys) {
  // The place decides, not the letter: Y is eight above the base, 48 + 8 = 56.
  editor.Graphics().Key({.code = 'Z', .text = "z", .place = 'Y'}, false);
  editor.Graphics().Key({.code = 'Z', .text = "", .place = 'Y'}, true);
  editor.Graphics().Key({.code = 'Q', .text = "q", .place = 'A'}, false);
  editor.Graphics().Key({.code = 'Q', .text = "", .place = 'A'}, true);
  EXPECT_EQ(notes.Take(), "+56:127 -56 +48:127 -48 ");
  editor.Graphics().Key({.code = 'Y', .text = "y", .place = 'Z'}, false);
  EXPECT_EQ(base, 36);
}

TEST_F(ComputerKeyboardTest, AHeldOctaveKeyCountsOnce) {
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(editor.KeyDown('X'));
  EXPECT_EQ(base, 60);
  // The release makes the next press count again, from 60 to 72.
  editor.KeyUp('X');
  editor.KeyDown('X');
  EXPECT_EQ(base, 72);
}

TEST_F(ComputerKeyboardTest, ArrowsAndLettersMoveTheBase) {
  const struct {
    // An octave up from 90 ends at 96, not at 102, and one down from 30 at 24, not at 18. Single
    // steps stop at 0 and at 113.
    int from, code, to;
  } cases[] = {{90, IKeyPress::kUp, 96},     {90, 'X', 96},
               {30, IKeyPress::kDown, 24},   {48, 'Z', 36},
               {0, IKeyPress::kLeft, 0},     {48, IKeyPress::kRight, 49},
               {113, IKeyPress::kRight, 113}};
  for (const auto& c : cases) {
    base = c.from;
    EXPECT_TRUE(editor.KeyDown(c.code));
    EXPECT_TRUE(editor.KeyUp(c.code));
    EXPECT_EQ(base, c.to) << c.from;
  }
}

}  // namespace
}  // namespace zarvine
