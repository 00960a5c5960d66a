/*
 * Checks what asks the user something: text entries, message boxes, file and folder dialogs and
 * popup menus. A request goes to the editor's graphics with a field or callback, the test answers
 * through the editor's keys and clicks or through FakeDesktop, and then looks at what came back.
 * Boxes wait in a queue and take input from the controls, while file dialogs answer only once time
 * has advanced. Each path is also tried with its owner hidden, the window resized or the editor
 * closed, when no answer may arrive.
 */
#include <gtest/gtest.h>
#include <malloc.h>

#include <fstream>

#include "framework/graphics/KeyboardControls.h"
#include "framework/graphics/StockControls.h"
#include "support/FakeDesktop.h"
#include "support/ScratchFolder.h"
#include "support/TestEditor.h"
#include "support/ToolkitPlugin.h"
#include "ui/kit/IPopupMenuControl.h"

using namespace iplug;
using namespace iplug::igraphics;

namespace {

class Field : public IPanelControl {
 public:
  // Takes the mouse so that presses and lookups by position find the field.
  Field() : IPanelControl({100, 100, 200, 130}, {255, 40, 40, 40}) { mIgnoreMouse = false; }
  void OnTextEntryCompletion(const std::string& text) override { answers.push_back(text); }
  std::vector<std::string> answers;
};

struct Prompts : testing::Test {
  // Declared first, so that its null initialiser doesn't wipe the pointer the layout stores while
  // the editor is set up.
  Field* field = nullptr;
  ToolkitPlugin plugin{[this](IGraphics& g) {
    g.SetPopupPresenter(new zarvine::IPopupMenuControl({.size = 18}));
    field = g.AttachControl(new Field);
  }};
  TestEditor editor{plugin};
  FakeDesktop desktop;
  // Refers to the graphics of the editor as first opened; a test that closes and opens it again
  // has to call editor.Graphics() anew.
  IGraphics& graphics = editor.Graphics();

  void Edit(const std::string& text) { graphics.CreateTextEntry(field, {}, field->mRECT, text); }
};

using Texts = std::vector<std::string>;

}  // namespace

TEST_F(Prompts, TextEntryCountsCharactersAndAnswersOnceWhenEdited) {
  // The limit counts characters, not bytes: "Grüßgött" has 8 characters but takes 11 bytes in
  // UTF-8.
  field->mTextEntryLength = 8;
  Edit("old");
  editor.Type("Grüßgöttlich");  // replaces the selection
  editor.KeyDown(IKeyPress::kEnter);
  EXPECT_EQ(field->answers, Texts{"Grüßgött"});

  Edit("Bass");
  // The caret goes behind B, the a is deleted and ä typed, giving "Bäss". End then selects "ss",
  // Backspace removes it, and ß is added without its line break.
  editor.KeyDown(IKeyPress::kHome);
  editor.KeyDown(IKeyPress::kRight);
  editor.KeyDown(IKeyPress::kDelete);
  editor.Type("ä");
  editor.KeyDown(IKeyPress::kEnd, "", true);
  editor.KeyDown(IKeyPress::kBackspace);
  editor.Type("ß\n");
  editor.KeyDown(IKeyPress::kEnter);
  EXPECT_EQ(field->answers.back(), "Bäß");

  field->answers.clear();
  Edit("kept");
  editor.Type("x");
  editor.KeyDown(IKeyPress::kEscape);
  Edit("kept");
  editor.Click({400, 300});  // outside, nothing edited
  EXPECT_FALSE(graphics.IsTextEntryOpen());
  EXPECT_EQ(field->answers, Texts{});
  Edit("kept");
  editor.Press({150, 115});  // the second press of a double click that opened it
  editor.Drag({152, 115});
  editor.Release({152, 115});
  // Gives "x" and not "keptx", so the press and small drag inside the field left the whole text
  // selected. Clicking outside then counts as an answer, since something was edited.
  editor.Type("x");
  editor.Click({400, 300});
  EXPECT_EQ(field->answers, Texts{"x"});
}

TEST_F(Prompts, ATextEntryGoesWithItsOwnerAndWithItsPlace) {
  Edit("1");
  field->Hide(true);
  // A hidden owner is noticed by the next frame, whereas the resize below closes the entry at
  // once. Neither sends an answer.
  editor.Advance(20);
  EXPECT_FALSE(graphics.IsTextEntryOpen());
  field->Hide(false);
  Edit("1");
  graphics.Resize(500, 300, 1, false);
  EXPECT_FALSE(graphics.IsTextEntryOpen());
  EXPECT_EQ(field->answers, Texts{});
}

TEST_F(Prompts, AKeyReleasedWhileTextIsEditedStillEndsItsNote) {
  std::string keys;
  graphics.SetKeyHandlerFunc([&](const IKeyPress& key, bool up) {
    keys += (up ? "-" : "+") + std::string(1, char(key.code));
    return true;
  });
  editor.KeyDown('A', "a");
  Edit("");
  editor.KeyDown('S', "s");
  // A went down before the entry opened, so its release still belongs to the handler. S was
  // pressed during the entry and stays there.
  editor.KeyUp('A');
  EXPECT_EQ(keys, "+A-A");
  editor.KeyDown(IKeyPress::kEnter);
  EXPECT_EQ(field->answers, Texts{"s"});
}

TEST_F(Prompts, BoxesQueueAndTakeAllInput) {
  std::vector<int> results;
  const auto keep = [&](int result) { results.push_back(result); };
  editor.Press(editor.CentreOf(field));
  graphics.ShowMessageBox("First?", "One", kYesNo, keep);
  graphics.ShowMessageBox("Second?", "Two", kOKCancel, keep);
  graphics.ShowMessageBox("Third", "Three", kOK, keep);
  // The press on the field was still held; opening a box ends it.
  EXPECT_FALSE(graphics.AnyCapture());
  EXPECT_EQ(graphics.GetMouseControl(150, 115), &graphics.GetMessageBox());
  editor.KeyDown('X', "x");
  EXPECT_TRUE(results.empty());
  // Enter answers the first box with Yes (6), Escape the second with Cancel (2), and the third
  // gets OK (1): in the order asked, each callback once.
  editor.KeyDown(IKeyPress::kEnter);
  editor.KeyDown(IKeyPress::kEscape);
  editor.AnswerBox(kResultOK);
  EXPECT_EQ(results, (std::vector<int>{6, 2, 1}));
  EXPECT_EQ(graphics.GetMouseControl(150, 115), field);
}

TEST_F(Prompts, AKeyHeldOnScreenEndsWhenABoxOpens) {
  auto* keys = graphics.AttachControl(new IVKeyboardControl({0, 300, 350, 400}, 60, 71));
  editor.Press({10, 390});
  graphics.ShowMessageBox("Something happened", "", kOK);
  editor.Release({10, 390});
  plugin.RunBlock();
  // Exactly one note on and one note off: the box ended the note, and the later release adds
  // nothing.
  ASSERT_EQ(plugin.midi.size(), 2u);
  EXPECT_TRUE(plugin.midi[1].IsNoteOff());
  EXPECT_FALSE(keys->IsKeyPressed(60));
}

TEST_F(Prompts, SavingAddsTheExtensionAndAsksBeforeItOverwrites) {
  const ScratchFolder folder;
  const std::string taken = folder / "take.wav";
  std::ofstream(taken) << "x";
  std::vector<std::string> paths;
  const auto keep = [&](const std::string& path) { paths.push_back(path); };

  desktop.AnswerNext(folder / "take");  // exists as take.wav
  // Used when No brings the dialog back. The extension counts whatever its case, so no ".wav" is
  // added to it.
  desktop.AnswerNext(folder / "new.WAV");
  graphics.PromptForFile("take.wav", folder.Path(), FilePrompt::Save, "wav aif", keep);
  EXPECT_TRUE(paths.empty()) << "never answered at once";
  editor.Advance(20);
  ASSERT_TRUE(graphics.GetMessageBox().IsOpen());
  editor.AnswerBox(kResultNo);
  editor.Advance(20);
  EXPECT_EQ(paths, Texts{folder / "new.WAV"});
  EXPECT_EQ(desktop.questions[1].name, "take.wav");

  desktop.AnswerNext(taken);
  graphics.PromptForFile("", folder.Path(), FilePrompt::Save, "wav", keep);
  editor.Advance(20);
  editor.AnswerBox(kResultYes);
  EXPECT_EQ(paths.back(), taken);

  desktop.AnswerNext("");
  graphics.PromptForFolder("", keep);
  editor.Advance(20);
  EXPECT_EQ(paths.back(), "");
  EXPECT_EQ(desktop.questions.back().folder, folder.Path()) << "where the last file went";

  desktop.hasDialogPrograms = false;
  graphics.PromptForFile("", "", FilePrompt::Open, "wav", keep);
  EXPECT_NE(graphics.GetMessageBox().Text().find("zenity"), std::string::npos);
  editor.AnswerBox(kResultOK);
  // The callback runs in this case as well: the new file, the overwritten one, the folder and this
  // make four.
  EXPECT_EQ(paths.size(), 4u);
}

TEST_F(Prompts, OnlyWebAddressesAndFoldersAreOpened) {
  EXPECT_TRUE(graphics.OpenURL("https://example.org/a?b=c"));
  EXPECT_FALSE(graphics.OpenURL("file:///etc/passwd"));
  EXPECT_FALSE(graphics.OpenURL("--help"));
  EXPECT_TRUE(graphics.OpenFolder("/tmp"));
  EXPECT_FALSE(graphics.OpenFolder("/tmp/no such folder"));
  // Only accepted requests reach the desktop; a refused one must not be passed on.
  EXPECT_EQ(desktop.opened, (Texts{"https://example.org/a?b=c", "/tmp"}));
}

TEST_F(Prompts, WhatADrawAsksForOpensAfterTheFrame) {
  bool openedWhileDrawing = true;
  bool asked = false;
  graphics.AttachControl(new ILambdaControl({0, 0, 50, 50}, [&](IGraphics& g, const IRECT&) {
    // Draw runs again in later frames, so the box is asked for only the first time.
    if (std::exchange(asked, true)) return;
    g.ShowMessageBox("From a long press", "", kOK);
    openedWhileDrawing = g.GetMessageBox().IsOpen();
  }));
  editor.Advance(20);
  EXPECT_FALSE(openedWhileDrawing);
  EXPECT_TRUE(graphics.GetMessageBox().IsOpen());
}

TEST_F(Prompts, ThePressThatOpensABoxEndsWithIt) {
  struct Opener : IControl {
    using IControl::IControl;
    void Draw(IGraphics&) override {}
    void OnMouseDown(float, float, const IMouseMod&) override {
      lit = true;
      GetUI()->ShowMessageBox("Replace it?", "", kYesNo);
      // Still true here, so the cancel comes after this handler has returned and not from within
      // ShowMessageBox. Otherwise a handler that sets its state last would stay lit.
      litInside = lit;
    }
    void OnTouchCancelled(float, float, const IMouseMod&) override { lit = false; }
    bool lit = false, litInside = false;
  };
  auto* opener = graphics.AttachControl(new Opener(IRECT{0, 0, 50, 50}));
  editor.Press({10, 10});
  EXPECT_TRUE(opener->litInside) << "not while its handler runs";
  EXPECT_FALSE(opener->lit);
}

TEST_F(Prompts, ClosingTheEditorDropsEveryAnswerAndHundredOpeningsLeakNothing) {
  int answers = 0;
  IPopupMenu menu;
  menu.AddItem("One");
  menu.SetFunction([&](IPopupMenu&) { ++answers; });
  const auto count = [&](auto&&) { ++answers; };
  size_t before = 0;
  // Each round closes the editor with a menu, a text entry, two file requests and a box
  // outstanding, one of the requests already given an answer.
  for (int i = 0; i < 110; ++i) {
    IGraphics& g = editor.Graphics();
    g.CreatePopupMenu(field, menu, field->mRECT);
    g.CreateTextEntry(field, {}, field->mRECT, "");
    desktop.LeaveNextOpen();
    desktop.AnswerNext("/too/late.wav");
    g.PromptForFile("", "", FilePrompt::Open, "wav", count);
    g.PromptForFile("", "", FilePrompt::Open, "wav", count);
    g.ShowMessageBox("Still there?", "", kOK, count);
    editor.Close();
    EXPECT_EQ(desktop.openDialogs, 0);
    // The list would otherwise grow from round to round and count as a leak.
    desktop.questions.clear();
    editor.Open();
    // Measured after ten rounds, when what is allocated once and kept is in place. The other
    // hundred may add less than 20,000 bytes together, so even 200 bytes lost per round would
    // fail.
    if (i == 9) before = mallinfo2().uordblks;
  }
  // Gives late answers time to arrive before the count is checked.
  editor.Advance(1000);
  EXPECT_EQ(answers, 0);
  EXPECT_TRUE(field->answers.empty());
  EXPECT_LT(mallinfo2().uordblks, before + 20'000);
}
