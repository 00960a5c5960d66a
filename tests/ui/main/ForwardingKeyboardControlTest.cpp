/*
 * Plays the on-screen keyboard with mouse, fingers and computer keys and compares the notes that
 * reach the audio block with the expected ones. Each Take() renders a block and returns what has
 * arrived since the last call, so the order of gestures and Take() calls decides which notes a
 * check sees. Other tests look at the lit keys, which also needs Advance(), or at the range of
 * keys shown.
 */
#include "ui/main/ForwardingKeyboardControl.h"

#include <gtest/gtest.h>

#include "ui/main/PlayedNotes.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

constexpr int kCMajor = 1;

class KeyboardTest : public testing::Test {
 protected:
  KeyboardTest() : keyboard(*notes.plugin.editor->keyboardControl) {}

  // On the key, at a share of the keyboard's height.
  TestEditor::Point On(int key, float depth = 0.82f) const {
    // White keys are hit in the middle. Black keys are hit at 0.3 of a white key's width and no
    // deeper than half the height, so the default depth of 0.82 becomes 0.5 for them.
    const IRECT& r = keyboard.mRECT;
    const float width = keyboard.WhiteKeyWidth();
    const bool isBlack = IVKeyboardControl::IsBlackKey(key);
    return {keyboard.KeyX(key) + width * (isBlack ? 0.3f : 0.5f),
            r.T + r.Height() * (isBlack ? std::min(depth, 0.5f) : depth)};
  }

  // Must stay ahead of the two references, which are bound to its editor and to a control in
  // there.
  PlayedNotes notes;
  TestEditor& editor = notes.editor;
  ForwardingKeyboardControl& keyboard;
};

TEST_F(KeyboardTest, AKeySharedByTwoFingersSoundsUntilTheLastOneLeaves) {
  const auto first = TestEditor::Touch(1), second = TestEditor::Touch(2);
  editor.Press(On(60), first);
  editor.Press(On(60), second);
  // Two presses, but a single note-on: the second finger only joins the key.
  EXPECT_EQ(notes.Take(), "+60:127 ");
  editor.Release(On(60), first);
  EXPECT_EQ(notes.Take(), "");
  EXPECT_TRUE(keyboard.IsKeyPressed(60));
  editor.Drag(On(62), second);
  EXPECT_EQ(notes.Take(), "-60 +62:127 ");
  editor.Release(On(62), second);
  EXPECT_EQ(notes.Take(), "-62 ");
}

TEST_F(KeyboardTest, ADragKeepsTheVelocityOfItsPress) {
  editor.Press(On(60, 0.4f));
  const std::string pressed = notes.Take();
  // Keeps the colon and the closing space, so that it can be appended to the expected texts below.
  const std::string velocity = pressed.substr(pressed.find(':'));
  EXPECT_NE(velocity, ":127 ");
  // At this default depth a fresh press would play 127, so a velocity taken anew would show.
  editor.Drag(On(62));
  EXPECT_EQ(notes.Take(), "-60 +62" + velocity);
  editor.Drag({500, 300});  // off the keys
  EXPECT_EQ(notes.Take(), "-62 ");
  editor.Drag(On(64));
  EXPECT_EQ(notes.Take(), "+64" + velocity);
  editor.Release({500, 300});
  EXPECT_EQ(notes.Take(), "-64 ");
}

TEST_F(KeyboardTest, VelocityFollowsTheDepthOfThePress) {
  const struct {
    int key;
    // Even the top edge plays at 2: in MIDI a note-on with velocity 0 counts as a note-off.
    float depth;
    const char* played;
  } cases[] = {{60, 0, "+60:2 -60 "}, {60, 0.83f, "+60:127 -60 "}, {60, 0.99f, "+60:127 -60 "}};
  for (const auto& c : cases) {
    editor.Click(On(c.key, c.depth));
    EXPECT_EQ(notes.Take(), c.played) << c.depth;
  }
}

TEST_F(KeyboardTest, APressBesideTheKeysPlaysTheNearestOneWithinReach) {
  const IRECT& r = keyboard.mRECT;
  const float x = On(60).x;
  // A point 20 below the keys still finds its key, one 30 below gives -1. Beyond the left and
  // right edges the first and the last of the 128 keys answer.
  EXPECT_EQ(keyboard.KeyAtPoint(x, r.B + 20), 60);
  EXPECT_EQ(keyboard.KeyAtPoint(x, r.B + 30), -1);
  EXPECT_EQ(keyboard.KeyAtPoint(r.L - 20, r.B - 5), 0);
  EXPECT_EQ(keyboard.KeyAtPoint(r.R + 20, r.B - 5), 127);
}

TEST_F(KeyboardTest, KeysSnapToTheScaleAndEndAsTheyBegan) {
  notes.plugin.SetScale(0, kCMajor);
  editor.Click(On(61));
  EXPECT_EQ(notes.Take().substr(0, 3), "+60");

  notes.plugin.SetScale(0, 0);
  editor.Press(On(61));
  EXPECT_EQ(notes.Take().substr(0, 3), "+61");
  notes.plugin.SetScale(0, kCMajor);
  // The note that began has to end, although the same key would now play 60; otherwise 61 would
  // hang.
  editor.Release(On(61));
  EXPECT_EQ(notes.Take(), "-61 ");
}

TEST_F(KeyboardTest, WhatIsHeldEndsWithTheEditor) {
  editor.Press(On(60));
  editor.Press(On(64), TestEditor::Touch(1));
  // The third source beside mouse and finger: this computer key plays 48.
  editor.KeyDown('A', "a");
  EXPECT_EQ(notes.Take(), "+60:127 +64:127 +48:127 ");
  editor.Close();
  EXPECT_EQ(notes.Take(), "-60 -64 -48 ");
}

TEST_F(KeyboardTest, ShowsWhatOthersPlay) {
  const auto lit = [&] {
    // Called for the block it renders; its text is dropped. The time after it lets the keyboard
    // show the result.
    notes.Take();
    editor.Advance(40);
    std::string keys;
    for (int key = 0; key < 128; ++key) {
      if (keyboard.IsKeyPressed(key)) keys += std::to_string(key) + " ";
    }
    return keys;
  };
  notes.host.Note(40, 100);  // a device
  EXPECT_EQ(lit(), "40 ");
  editor.Click(On(40));
  EXPECT_EQ(lit(), "");

  notes.plugin.SetHold(true);
  // With hold on, the first click leaves the key sounding and the second one ends it.
  editor.Click(On(60));
  EXPECT_EQ(lit(), "60 ");
  editor.Click(On(60));
  EXPECT_EQ(lit(), "");
  notes.plugin.SetHold(false);

  editor.KeyDown('K', "k");
  EXPECT_EQ(lit(), "60 ");
  editor.KeyUp('K');
  EXPECT_EQ(lit(), "");
}

TEST_F(KeyboardTest, WhatPanicOrADeviceEndsGoesOut) {
  for (bool panic : {true, false}) {
    editor.Press(On(60));
    editor.KeyDown('A', "a");
    notes.Take();
    editor.Advance(40);
    EXPECT_TRUE(keyboard.IsKeyPressed(60));
    if (panic) {
      notes.plugin.Panic();
    } else {
      // Controller 123 is All Notes Off in MIDI; the Take() after it renders the block in which it
      // arrives.
      notes.host.Midi(iplug::IMidiMsg::Make(iplug::IMidiMsg::kController, 0, 123, 0));
      notes.Take();
    }
    editor.Advance(40);
    EXPECT_FALSE(keyboard.IsKeyPressed(60));
    EXPECT_FALSE(keyboard.IsKeyPressed(48));
    editor.Release(On(60));
    editor.KeyUp('A');
  }
}

TEST_F(KeyboardTest, ANewScaleIsShown) {
  editor.Advance(100);
  const int64_t before = editor.DrawCalls(&keyboard);
  notes.plugin.SetScale(0, kCMajor);
  editor.Advance(100);
  EXPECT_GT(editor.DrawCalls(&keyboard), before);
}

TEST_F(KeyboardTest, ButtonsShiftAndWidenWhatIsShown) {
  const auto click = [&](int tag) {
    editor.Click(TestEditor::CentreOf(editor.Find(tag)));
    return std::pair(keyboard.LowKey(), keyboard.HighKey());
  };
  using Range = std::pair<int, int>;
  EXPECT_EQ(click(kTagMoreOctaves), Range(0, 127));
  // The full range can't shift any further, but the button still moves the base of the computer
  // keys.
  EXPECT_EQ(click(kTagOctaveUp), Range(0, 127));
  EXPECT_EQ(notes.plugin.editor->computerKeyboard.base, 60);
  for (int i = 0; i < 8; ++i) click(kTagFewerOctaves);
  const Range three = click(kTagOctaveUp);
  EXPECT_EQ(three.second - three.first, 35);
  EXPECT_EQ(three.first % 12, 0);

  keyboard.SetNoteRange(48, 83);
  // An octave is added at the top, 83 to 95, and taken away at the bottom, 48 to 60. From 119 only
  // the 8 keys up to 127 are left to add.
  EXPECT_EQ(click(kTagMoreOctaves), Range(48, 95));
  keyboard.SetNoteRange(48, 83);
  EXPECT_EQ(click(kTagFewerOctaves), Range(60, 83));
  keyboard.SetNoteRange(0, 119);
  EXPECT_EQ(click(kTagMoreOctaves), Range(0, 127));

  // A held key isn't left behind.
  notes.Take();
  keyboard.SetNoteRange(48, 83);
  editor.Press(On(50), TestEditor::Touch(1));
  click(kTagOctaveUp);
  EXPECT_EQ(notes.Take(), "+50:127 -50 ");
  EXPECT_EQ(keyboard.LowKey(), 60);
}

}  // namespace
}  // namespace zarvine
