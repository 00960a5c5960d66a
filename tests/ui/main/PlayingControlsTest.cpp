/*
 * Works the tempo, value fields, hold button, split bars and large keys by clicks, wheel, taps and
 * typing, and checks parameters, settings, notes and the undo history. Editor and instrument come
 * from one PlayedNotes, so a gesture can be followed to the notes in the audio block. Advance()
 * moves the editor's time, which menus, text fields, taps and long presses depend on. A rule in
 * many tests is that one gesture makes one undo step and that a gesture without effect makes none.
 */
#include <gtest/gtest.h>

#include "persistence/History.h"
#include "plugin/HeldKeys.h"
#include "plugin/Settings.h"
#include "plugin/Transport.h"
#include "plugin/Zarvine.h"
#include "support/UserFolder.h"
#include "ui/kit/TapTempo.h"
#include "ui/main/MobilePianoRollOverlay.h"
#include "ui/main/PlayedNotes.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

class PlayingControls : public testing::Test {
 protected:
  // Comes first so that the folder is there before the instrument is built and until it is gone.
  const UserFolder user;
  PlayedNotes notes{iplug::Deliverable::Standalone};
  TestEditor& editor = notes.editor;
  Zarvine& plugin = notes.plugin;
  using Point = TestEditor::Point;

  PlayingControls() { editor.Advance(100); }  // the window finds its size
  Point At(int tag) { return TestEditor::CentreOf(editor.Find(tag)); }
  // The click opens a text field, which gets some time to appear before the text goes in; Enter
  // then hands the text over.
  void TypeInto(int tag, const std::string& text) {
    editor.Click(At(tag));
    editor.Advance(50);
    editor.Type(text);
    editor.KeyDown(iplug::IKeyPress::kEnter);
    editor.Advance(50);
  }
  void Choose(const char* entry) {  // in the tempo's menu
    editor.Advance(500);            // no menu opens right after another one
    editor.Click(At(kTagTempo), {.R = true});
    editor.Advance(50);
    // If the entry isn't on screen, value() throws and ends the test here instead of clicking
    // somewhere else.
    editor.Click(editor.FindText(entry).value());
    editor.Advance(50);
  }
};

TEST_F(PlayingControls, ValuesAreTypedWithinTheirRange) {
  // Too high a value ends at the upper limit, 640. A comma works as a decimal point, and a unit is
  // taken into account: 0.44 kHz is 440.
  TypeInto(kTagTune, "700");
  EXPECT_EQ(plugin.ParamValue(kParamTune), 640);
  TypeInto(kTagTune, "441,5");
  EXPECT_EQ(plugin.ParamValue(kParamTune), 441.5);
  TypeInto(kTagTune, "0.44 kHz");
  EXPECT_EQ(plugin.ParamValue(kParamTune), 440);
  TypeInto(kTagPolyphony, "0");
  EXPECT_EQ(plugin.ParamValue(kParamPolyphony), 1);
  // Three whole wheel steps lead from 1 to 4. Four quarter steps add up to one more; if each were
  // rounded on its own, they would be lost or count four times.
  editor.Wheel(At(kTagPolyphony), 3);
  EXPECT_EQ(plugin.ParamValue(kParamPolyphony), 4);
  for (int i = 0; i < 4; ++i) editor.Wheel(At(kTagPolyphony), 0.25f);  // a touchpad
  EXPECT_EQ(plugin.ParamValue(kParamPolyphony), 5);

  const Point swing = At(kTagSwing);
  editor.Press(swing);
  // Dragged in single units, as a hand would: 20 units upwards make 10, half a unit of swing for
  // each.
  for (int i = 1; i <= 20; ++i) editor.Drag({swing.x, swing.y - float(i)});
  editor.Release({swing.x, swing.y - 20});
  EXPECT_NEAR(plugin.ParamValue(kParamMasterSwing), 10, 0.01);
  EXPECT_TRUE(plugin.history.Undo());  // the whole drag
  EXPECT_EQ(plugin.ParamValue(kParamMasterSwing), 0);
}

TEST_F(PlayingControls, TheTempoIsTypedWithAPointOrAComma) {
  IControl& tempo = *editor.Find(kTagTempo);
  // The cases build on each other: a rejected text must leave the 98.5 set before it. Out of
  // range, more than one comma, a space between digits and a fraction are rejected, while the unit
  // may follow in small or capital letters.
  const std::pair<const char*, double> cases[] = {{"97.5", 97.5},  {"98,5 ", 98.5},  {"400", 98.5},
                                                  {"1,2,3", 98.5}, {"9 0", 98.5},    {"1/8", 98.5},
                                                  {"90 bpm", 90},  {"91,5BPM", 91.5}};
  for (const auto& [text, expected] : cases) {
    tempo.OnTextEntryCompletion(text);
    EXPECT_EQ(plugin.settings.masterTempo, expected) << text;
  }
  // Every accepted text is a step of its own, so one undo leads from 91.5 to 90.
  EXPECT_TRUE(plugin.history.Undo());
  EXPECT_EQ(plugin.settings.masterTempo, 90);
}

TEST_F(PlayingControls, WhatIsOpenedAndLeftWithEnterIsNoChange) {
  plugin.SetTempo(97.53);  // shown as 97.5
  plugin.PasteParam(kParamTune, 441.26);
  // Cleared after the values are set up, so that only what the fields do can set it again.
  plugin.stateModified = false;
  const auto leave = [&](const char* text) {
    if (*text) editor.Type(text);
    editor.KeyDown(iplug::IKeyPress::kEnter);
    editor.Advance(50);
    EXPECT_FALSE(editor.Graphics().IsTextEntryOpen());
    EXPECT_FALSE(plugin.stateModified);
    EXPECT_FALSE(plugin.history.CanUndo());
  };
  for (const auto& [entry, same] :
       {std::pair{"Set Tempo", "97.53"}, {"Set Time Signature", "4/4"}}) {
    // Each entry is left twice, once untouched and once with its present value typed in.
    for (const char* text : {"", same}) {
      Choose(entry);
      leave(text);
    }
  }
  for (const int tag : {int(kTagTune), int(kTagPolyphony), kTagMacroLabel + 2}) {
    editor.Click(At(tag));
    editor.Advance(50);
    leave("");
  }
  editor.Click(At(kTagMacroLabel + 2));
  leave("Macro 3");
  // The field shows a rounded tempo; had Enter stored what was shown, this would be 97.5.
  EXPECT_EQ(plugin.settings.masterTempo, 97.53);
  EXPECT_EQ(plugin.ParamValue(kParamTune), 441.26);
}

TEST_F(PlayingControls, ATypedMetreIsAStepOfItsOwn) {
  Choose("Set Time Signature");
  editor.Type("7/8");
  editor.KeyDown(iplug::IKeyPress::kEnter);
  EXPECT_EQ(plugin.transport.numerator, 7);
  Choose("Set Tempo");
  editor.Type("90");
  editor.KeyDown(iplug::IKeyPress::kEnter);
  // Takes back the tempo alone, from 90 to 120; the metre needs the second undo.
  plugin.history.Undo();
  EXPECT_EQ(plugin.settings.masterTempo, 120);
  EXPECT_EQ(plugin.transport.numerator, 7);
  plugin.history.Undo();
  EXPECT_EQ(plugin.transport.numerator, 4);
}

TEST_F(PlayingControls, ASeriesOfTapsIsOneStep) {
  const auto tap = [&](int times) {
    for (int i = 0; i < times; ++i) {
      editor.Click(At(kTagTempo));
      // The gaps shrink by 20 ms from tap to tap, so the tempo keeps changing within a series and
      // still has to stay one step.
      editor.Advance(400 - 20 * i);
    }
  };
  const auto steps = [&] { return plugin.history.UndoStack().size(); };
  tap(7);
  EXPECT_EQ(steps(), 1u);
  // A pause long enough to end the series, so that the next taps make a step of their own.
  editor.Advance(2100);
  plugin.SetTempo(90);
  tap(4);
  EXPECT_EQ(steps(), 2u);
  plugin.OnPressBegins();  // as a click on a switch does
  plugin.SendParameterValueFromUI(kParamMasterVolume, 0.1);
  plugin.OnPressEnds();
  tap(2);
  // The volume adds one step and also cuts the series, so the two taps after it add another: 2 + 1
  // + 1.
  EXPECT_EQ(steps(), 4u);
  // Takes back the last taps, the volume and the second series. That leads to the 90 from
  // SetTempo, which made no step itself; the fourth undo goes to the start.
  for (int i = 0; i < 3; ++i) plugin.history.Undo();
  EXPECT_EQ(plugin.settings.masterTempo, 90);
  plugin.history.Undo();
  EXPECT_EQ(plugin.settings.masterTempo, 120);
}

TEST_F(PlayingControls, TapsSetTheTempoAndALongPressOpensTheMenu) {
  for (int tap = 0; tap < 2; ++tap) {
    editor.Click(At(kTagTempo));
    editor.Advance(500);
  }
  EXPECT_NEAR(plugin.settings.masterTempo, 120, 0.1);
  plugin.SetTempo(90);
  editor.Press(At(kTagTempo));
  // The button is still down: the menu opens during the press, without waiting for the release.
  editor.Advance(600);
  EXPECT_TRUE(editor.Graphics().PopupOwner());
}

TEST(TapTempo, TakesEverySecondTapAndForgetsAfterAPause) {
  TapTempo taps;
  // Times are in nanoseconds. The taps at 0 and 0.5 s make a pair, 60 / 0.5 = 120, and the one at
  // 1 s begins the next. The tap at 4 s comes too late for it and begins again; 0.6 s later the
  // result is 60 / 0.6 = 100.
  EXPECT_FALSE(taps.Tap(0));
  EXPECT_NEAR(*taps.Tap(500'000'000), 120, 1e-9);
  EXPECT_FALSE(taps.Tap(1'000'000'000));
  EXPECT_FALSE(taps.Tap(4'000'000'000));
  EXPECT_NEAR(*taps.Tap(4'600'000'000), 100, 1e-9);
}

TEST_F(PlayingControls, HoldTogglesWithAClickAndOpensItsMenuWithALongPress) {
  editor.Click(At(kTagHold));
  EXPECT_TRUE(plugin.heldKeys.holdOn);
  editor.Advance(300);
  editor.Press(At(kTagHold));
  editor.Advance(450);
  editor.Release(At(kTagHold));
  // The release that ends a long press mustn't toggle hold as a click would.
  EXPECT_TRUE(plugin.heldKeys.holdOn);
  EXPECT_TRUE(editor.Graphics().PopupOwner());
}

TEST_F(PlayingControls, SplitBarsMoveWithTheHand) {
  const auto set = [&](int slot, double value) {
    // PasteParam leaves no undo step, so the undo at the end can only meet the drag.
    plugin.PasteParam(ParamIndex::Block(1, slot), value);
  };
  set(kSlotSplitOn, 1);
  set(kSlotSplitLow, 50);
  set(kSlotSplitHigh, 80);
  const IRECT& keys = editor.Find(kTagKeyboard)->mRECT;
  const auto over = [&](int key) {
    // The bars divide the width into 128 equal parts, one for each key, whatever the width of the
    // keys below.
    return Point{keys.L + keys.Width() * (float(key) + 0.5f) / 128, keys.T + 12};
  };
  editor.Press(over(60));
  editor.Drag(over(70));
  editor.Release(over(70));
  // The press lies between the limits, so both move with it by 10 keys, from 50 and 80 to 60 and
  // 90.
  EXPECT_EQ(plugin.ParamValue(ParamIndex::Block(1, kSlotSplitLow)), 60);
  EXPECT_EQ(plugin.ParamValue(ParamIndex::Block(1, kSlotSplitHigh)), 90);
  EXPECT_EQ(notes.Take(), "");  // no key beneath sounded
  EXPECT_TRUE(plugin.history.Undo());
  EXPECT_EQ(plugin.ParamValue(ParamIndex::Block(1, kSlotSplitHigh)), 80);
}

TEST_F(PlayingControls, LargeKeysBeginAtTheirOctaveAndShowWhatOthersPlay) {
  plugin.editor->SetBigKeysMode(true);
  MobilePianoRollOverlay& keys = *plugin.editor->pianoRollOverlay;
  EXPECT_EQ(keys.KeyAtPoint(keys.mRECT.L + 125, keys.mRECT.B - 5), 48);
  for (const bool on : {true, false}) {
    // Handed straight to the instrument without rendering; the large keys pick it up as the
    // editor's time goes on.
    plugin.ProcessMidiMsg(IMidiMsg::Make(on ? IMidiMsg::kNoteOn : IMidiMsg::kNoteOff, 0, 60, 90));
    editor.Advance(50);
    EXPECT_EQ(keys.IsKeyPressed(60), on);
  }
}

TEST_F(PlayingControls, BothKeyboardsShowOneModulationWheel) {
  plugin.editor->SetBigKeysMode(true);
  editor.Advance(50);
  const IRECT r = plugin.editor->pianoRollOverlay->mRECT;
  editor.Click({r.L + 90, (r.T + r.B) / 2});
  plugin.editor->SetBigKeysMode(false);
  editor.Advance(50);
  EXPECT_GT(editor.Find(kTagModWheel)->GetValue(), 0.2);
}

TEST_F(PlayingControls, AMenuOfTheLargeKeysIsDismissedByTheirButtonsAndByEscape) {
  plugin.editor->SetBigKeysMode(true);
  editor.Advance(50);
  const IRECT r = plugin.editor->pianoRollOverlay->mRECT;
  const Point scales{r.L + 130, r.T + 30}, chord{r.L + 260, r.T + 30}, key{r.R - 100, r.B - 10};
  const auto openMenu = [&] {
    editor.Advance(500);
    editor.Click(scales);
    // A failed ASSERT only leaves this lambda, and the test goes on behind the call.
    ASSERT_NE(editor.Graphics().PopupOwner(), nullptr);
  };
  openMenu();
  editor.Click(chord);
  EXPECT_EQ(editor.Graphics().PopupOwner(), nullptr);
  // The click that dismisses the menu is used up by that and doesn't start the chord button's own
  // action.
  EXPECT_FALSE(plugin.heldKeys.chordRecording);
  openMenu();
  editor.Click(key);
  EXPECT_NE(notes.Take(), "") << "keys play on";
  EXPECT_NE(editor.Graphics().PopupOwner(), nullptr);
  editor.Move(key);
  editor.KeyDown(iplug::IKeyPress::kEscape);
  EXPECT_EQ(editor.Graphics().PopupOwner(), nullptr);
}

TEST_F(PlayingControls, AScaleIsAStepUnlessItIsChosenAlready) {
  plugin.editor->SetBigKeysMode(true);
  const auto choose = [&](const char* scale) {
    editor.Advance(500);
    const IRECT r = plugin.editor->pianoRollOverlay->mRECT;
    editor.Click({r.L + 130, r.T + 30});
    editor.Advance(50);
    editor.Click(editor.FindText(scale).value());
    editor.Advance(50);
  };
  // This is the scale with index 0, in force from the start, so choosing it mustn't count as a
  // change.
  choose("Off (Chromatic)");
  EXPECT_FALSE(plugin.stateModified);
  EXPECT_FALSE(plugin.history.CanUndo());
  choose("Pentatonic Major");
  EXPECT_TRUE(plugin.stateModified);
  EXPECT_NE(plugin.heldKeys.scaleIndex, 0);
  EXPECT_TRUE(plugin.history.Undo());
  EXPECT_EQ(plugin.heldKeys.scaleIndex, 0);
}

TEST_F(PlayingControls, LargeKeysPlayAndQuickTapsAreHeard) {
  plugin.editor->SetBigKeysMode(true);
  editor.Advance(50);
  auto& roll = *plugin.editor->pianoRollOverlay;
  ASSERT_FALSE(roll.IsHidden());
  // Octave 5 begins at key 60, which brings it to the left end of the keys.
  roll.SetStartOctave(5);
  const IRECT keys = roll.KeysRECT();
  const Point c{roll.KeyX(60) + 5, keys.B - 10};
  editor.Click(c);
  EXPECT_EQ(notes.Take(), "+60:127 ");
  editor.Advance(20);
  // The release has happened, but its note-off is held back: not sent after 20 ms, sent after 50.
  // That way a quick tap doesn't begin and end in one block.
  EXPECT_EQ(notes.Take(), "");
  editor.Advance(30);
  EXPECT_EQ(notes.Take(), "-60 ");

  // Two fingers on one key.
  editor.Press(c, TestEditor::Touch(1));
  editor.Press(c, TestEditor::Touch(2));
  editor.Release(c, TestEditor::Touch(1));
  editor.Advance(100);
  EXPECT_EQ(notes.Take(), "+60:127 ");
  plugin.editor->SetBigKeysMode(false);
  // The second finger is still down, so hiding the large keys has to end its note.
  EXPECT_EQ(notes.Take(), "-60 ");
}

}  // namespace
}  // namespace zarvine
