/*
 * These tests use the whole window as a user would: its size and scale, the bar of presets, the
 * hints and the question for new versions. Window turns control tags into points, clicks them, and
 * reads texts and sizes back from the graphics. Sizes are given in units, which the draw scale
 * turns into pixels, so one window can keep its units while its pixels change. Much happens only
 * as the editor's time goes on, so an Advance stands between most actions and what is expected of
 * them.
 */
#include <gtest/gtest.h>

#include "fxedition/state/FxPresetLibrary.h"
#include "fxedition/ui/ControlTags.h"
#include "fxedition/ui/EffectWindow.h"
#include "fxedition/ui/links/ModLinks.h"
#include "support/FakeDesktop.h"
#include "support/LocalServer.h"
#include "ui/kit/IPopupMenuControl.h"

namespace fxedition {
namespace {

using iplug::IKeyPress;

struct Window : EffectWindow {
  Point At(int tag) { return OpenedEditor::CentreOf(editor.Find(tag)); }
  void Click(int tag) { editor.Click(At(tag)); }
  // What lies on top there.
  std::string TextAt(Point at) {
    // The texts come with the topmost one last. Where there is none the result is empty, so a
    // comparison fails instead of reading past the end.
    const std::vector<std::string> texts = editor.TextsAt(at);
    return texts.empty() ? "" : texts.back();
  }
  // Units and scale.
  std::string Size() {
    const IGraphics& graphics = editor.Graphics();
    // The percentage is twice the draw scale: 0.5 reads as 100% and 0.75 as 150%.
    return std::to_string(graphics.Width()) + " x " + std::to_string(graphics.Height()) + " at " +
           std::to_string(ScalePercent(graphics.DrawScale())) + "%";
  }
  // Each number picks an entry on one level of the menu, counted from 0: {3, 0} is the first entry
  // of the submenu behind the fourth. The menu has to be open already.
  void Choose(const std::vector<int>& items) {
    editor.Advance(500);  // menus wait for a second click, and for the last menu
    auto& menus = dynamic_cast<IPopupMenuControl&>(*editor.Graphics().GetPopupPresenter());
    ASSERT_TRUE(menus.Choose(items));
    editor.Advance(500);
  }
  void Reopen() {
    editor.Close();
    editor.Open();
    editor.Advance(100);
  }

  // Keeps the addresses that would have been opened, so no browser starts during a test.
  FakeDesktop desktop;
};

TEST_F(Window, KeepsItsSizeInWholePixels) {
  EXPECT_EQ(Size(), "1740 x 1156 at 100%");
  Click(kTagScaleMenu);
  Choose({5});
  // Neither 1740 nor 1156 can be divided by 8, and 1736 x 1152 is the next smaller size that can.
  // At a draw scale of 0.75 it takes 1302 x 864 whole pixels.
  EXPECT_EQ(Size(), "1736 x 1152 at 150%");
  const auto corner = At(kTagCornerResizer);
  const Point handle{corner.x + 15, corner.y + 15};
  editor.DoubleClick(handle);
  editor.Advance(100);
  EXPECT_EQ(Size(), "1600 x 1032 at 150%");
  Reopen();
  EXPECT_EQ(Size(), "1600 x 1032 at 150%");
  TestHost other;
  // An instance in another host starts with the size that was chosen here, so the size doesn't
  // live in the first effect alone.
  OpenedEditor next(other.Make<ZarvineFX>());
  EXPECT_EQ(next.Graphics().Width(), 1600);

  // The smallest one is good, too.
  editor.Press({1590, 1022});
  // The press was 10 units inside the corner of 1600 x 1032. Dragging to the origin asks for less
  // than is allowed, and the size stops at 400 x 304.
  editor.Drag({0, 0});
  editor.Release({0, 0});
  Reopen();
  EXPECT_EQ(Size(), "400 x 304 at 150%");
}

// What a small screen leaves of it at a large scale is no wish of the user's.
TEST_F(Window, HasItsSizeBackAfterAScaleThatTheScreenWasTooSmallFor) {
  const auto scale = [&](int item) {
    editor.Window().monitor = {0, 0, 1920, 1080};
    Click(kTagScaleMenu);
    Choose({item});
  };
  scale(6);
  // At 300% a unit takes 1.5 pixels, so 1920 x 1080 pixels hold 1280 x 720 units. The wanted size
  // would need 2610 x 1734.
  EXPECT_EQ(Size(), "1280 x 720 at 300%");
  Reopen();
  EXPECT_EQ(Size(), "1280 x 720 at 300%");
  scale(0);
  EXPECT_EQ(Size(), "1740 x 1156 at 100%");
  scale(6);
  // The double click wishes for 1600 x 1032, which doesn't fit either. Nothing is seen of it until
  // the scale goes back to 100%.
  editor.DoubleClick({1270, 710});  // another wish
  editor.Advance(100);
  EXPECT_EQ(Size(), "1280 x 720 at 300%");
  scale(0);
  EXPECT_EQ(Size(), "1600 x 1032 at 100%");
  // This size is in pixels: at a draw scale of 0.5 it makes 1000 x 800 units, and those units are
  // kept at 120%.
  editor.Graphics().WindowResized(500, 400);  // by its frame
  scale(2);
  EXPECT_EQ(Size(), "1000 x 800 at 120%");
  // At 120% the window had 600 x 480 pixels. The new ones, divided by 0.6, are 940 x 760 units: a
  // small change by the frame counts as a wish, too.
  editor.Graphics().WindowResized(564, 456);  // a little
  scale(0);
  EXPECT_EQ(Size(), "940 x 760 at 100%");
}

TEST_F(Window, FitsASmallerScreenAndComesBackOnTheLargeOne) {
  const auto openOn = [&](const iplug::igraphics::PixelRect& monitor) {
    editor.Close();
    editor.Open();
    // The monitor is set once the window is open, and the time after it lets the size follow.
    editor.Window().monitor = monitor;
    editor.Advance(300);
    return Size();
  };
  constexpr iplug::igraphics::PixelRect kLarge{0, 0, 3840, 2160}, kSmall{0, 0, 1920, 1080};
  Click(kTagScaleMenu);
  Choose({6});
  EXPECT_EQ(openOn(kLarge), "1740 x 1156 at 300%");
  EXPECT_EQ(openOn(kSmall), "1280 x 720 at 300%");
  EXPECT_EQ(openOn(kLarge), "1740 x 1156 at 300%");
  openOn(kSmall);
  // Going to 100% and back to 300% on the small screen cuts the window a second time. The size cut
  // there must not replace the wanted one, or the large screen would show 1280 x 720.
  for (const int scale : {0, 6}) {
    Click(kTagScaleMenu);
    Choose({scale});
  }
  EXPECT_EQ(openOn(kLarge), "1740 x 1156 at 300%") << "as it was cut there";
  openOn(kSmall);
  Click(kTagScaleMenu);
  Choose({0});
  EXPECT_EQ(Size(), "1740 x 1156 at 100%");
}

// Each instance in a project has its own, and the user one taste.
TEST_F(Window, HasTheSizeThatWasChosenLastInAnyInstance) {
  TestHost host;
  OpenedEditor other(host.Make<ZarvineFX>());
  other.Advance(100);
  Click(kTagScaleMenu);
  Choose({5});
  editor.Close();
  other.Close();  // as it was opened
  other.Open();
  // The other window was opened before the choice and closed after it. Had closing it stored its
  // old scale, this would be 0.5.
  EXPECT_EQ(other.Graphics().DrawScale(), 0.75f);
  other.Close();
  editor.Open();
  EXPECT_EQ(Size(), "1736 x 1152 at 150%");
}

TEST_F(Window, AsksBeforeUnsavedWorkIsLost) {
  constexpr int kYes = iplug::igraphics::kResultYes, kNo = iplug::igraphics::kResultNo;
  const FxPresetLibrary& library = *fx.presetLibrary;
  const Point field = At(kTagPresetDisplay);
  const Point name{field.x - 185, field.y + 8}, next{field.x + 192, field.y + 10};
  // With a single user preset, both the arrow and the first entry of the submenu lead to Alpha.
  ASSERT_TRUE(fx.presetLibrary->SavePresetAs("Alpha"));
  const std::pair<std::function<void()>, std::string> ways[] = {
      {[&] { editor.Click(next); }, "Alpha"},
      {[&] { Click(kTagDefault); }, "Default"},
      {[&] {
         editor.Click(name);
         Choose({3, 0});
       },
       "Alpha"}};
  for (const auto& [leave, after] : ways) {
    // Each way begins with the unchanged start preset, as the way before it has loaded something
    // else.
    fx.presetLibrary->LoadStartPreset();
    fx.SendParameterValueFromUI(kParamEqMix, 0.25);
    editor.Advance(200);
    EXPECT_EQ(TextAt(name), "DEFAULT*");
    leave();
    ASSERT_TRUE(editor.Graphics().GetMessageBox().IsOpen()) << after;
    editor.AnswerBox(kNo);
    // After "no" the sound must be untouched, and after "yes" it must have been replaced, so 0.25
    // tells the two apart.
    EXPECT_EQ(fx.GetParam(kParamEqMix)->Normalized(), 0.25);
    leave();
    editor.AnswerBox(kYes);
    editor.Advance(200);
    EXPECT_NE(fx.GetParam(kParamEqMix)->Normalized(), 0.25);
    EXPECT_EQ(library.CurrentName(), after);
    // Nothing is unsaved after the load, so the same way asks nothing now.
    leave();
    EXPECT_FALSE(editor.Graphics().GetMessageBox().IsOpen()) << after;
  }
}

TEST_F(Window, MarksAChangedSoundWhateverChanged) {
  const Point field = At(kTagPresetDisplay);
  const Point name{field.x - 185, field.y + 8};
  const std::function<void()> changes[] = {[&] { fx.HostSetParameter(kParamEqMix, 0.25); },
                                           [&] { fx.SetMacroName(2, "Air"); },
                                           [&] {
                                             fx.ArrangePedals({{9}, {0}});
                                           },
                                           [&] { SetLinkDepth(fx, 0, kParamEqMix, 0.5); }};
  for (const auto& change : changes) {
    fx.presetLibrary->LoadStartPreset();
    editor.Advance(200);
    EXPECT_EQ(TextAt(name), "DEFAULT");
    change();
    editor.Advance(200);
    // The difference of the two pointers is the number of the change that failed.
    EXPECT_EQ(TextAt(name), "DEFAULT*") << &change - changes;
  }
}

TEST_F(Window, TellsAtOnceThatTheStartPresetHasNoFile) {
  for (const int tag : {int(kTagRename), int(kTagDelete)}) {
    Click(tag);
    EXPECT_TRUE(editor.FindText("Save the preset first: it has no file yet."));
    editor.AnswerBox(iplug::igraphics::kResultOK);
    EXPECT_FALSE(editor.Graphics().GetMessageBox().IsOpen());
    // The refusal comes instead of the field for a new name, not after something was typed into
    // it.
    EXPECT_FALSE(editor.Graphics().IsTextEntryOpen());
  }
}

TEST_F(Window, KeepsPresetsInFiles) {
  // Only types the name and confirms it. If a preset has that name already, a question is left
  // open for the caller to answer.
  const auto saveAs = [&](const char* name) {
    Click(kTagSaveAs);
    editor.Type(name);
    editor.KeyDown(IKeyPress::kEnter);
  };
  const auto setMix = [&](double value) { fx.SendParameterValueFromUI(kParamEqMix, value); };
  const auto mix = [&] { return fx.GetParam(kParamEqMix)->Normalized(); };
  const FxPresetLibrary& library = *fx.presetLibrary;
  const Point field = At(kTagPresetDisplay);
  const Point name{field.x - 185, field.y + 8};
  const Point previous{field.x + 192, field.y - 10}, next{previous.x, field.y + 10};

  setMix(0.1);
  saveAs("Alpha");
  setMix(0.2);
  saveAs("Beta");
  EXPECT_EQ(TextAt(name), "BETA");
  setMix(0.3);
  Click(kTagSave);  // the current one: without a question
  EXPECT_FALSE(editor.Graphics().GetMessageBox().IsOpen());

  editor.Click(previous);
  EXPECT_EQ(mix(), 0.1);
  EXPECT_EQ(TextAt(name), "ALPHA");
  // The name sorts between Alpha and Beta, so the arrow meets this file first and has to go on. It
  // ends at Beta with 0.3, which also shows that the plain save replaced 0.2.
  WriteFile(GetFxUserPresetsFolder() + "/Alpha2.fxp", "no preset");
  editor.Click(next);  // past the damaged one
  EXPECT_EQ(mix(), 0.3);

  saveAs("Alpha");
  ASSERT_TRUE(editor.Graphics().GetMessageBox().IsOpen());
  editor.AnswerBox(iplug::igraphics::kResultNo);
  EXPECT_EQ(library.CurrentDisplayName(), "Beta");

  // A double click renames the current preset: Beta becomes Gamma, and no file of the old name
  // stands in the list later.
  editor.DoubleClick(name);
  editor.Type("Gamma");
  editor.KeyDown(IKeyPress::kEnter);
  EXPECT_EQ(TextAt(name), "GAMMA");
  // A single click on the name opens the menu after a delay. Waiting longer than that shows that
  // the double click has called it off.
  editor.Advance(1000);
  EXPECT_EQ(editor.Graphics().PopupOwner(), nullptr);  // it was no single click

  editor.Click(name);
  // The list now holds Alpha, Alpha2 and Gamma, so entry 1 is the damaged file. A load that fails
  // leaves Gamma the current preset.
  Choose({3, 1});  // "user presets", the damaged one
  EXPECT_TRUE(editor.Graphics().GetMessageBox().IsOpen());
  editor.AnswerBox(iplug::igraphics::kResultOK);
  EXPECT_EQ(library.CurrentDisplayName(), "Gamma");

  Click(kTagDelete);
  editor.AnswerBox(iplug::igraphics::kResultOK);
  EXPECT_FALSE(std::filesystem::exists(GetFxUserPresetsFolder() + "/Gamma.fxp"));
  Click(kTagDefault);
  EXPECT_EQ(mix(), fx.GetParam(kParamEqMix)->DefaultNormalized());
  EXPECT_EQ(TextAt(name), "DEFAULT");
}

TEST_F(Window, ExplainsWhatThePointerRestsOn) {
  const auto button = At(kTagDelete);
  editor.Move(button);
  editor.Advance(980);
  EXPECT_FALSE(editor.FindText("Delete: Delete current preset."));
  // The hint needs about a second of rest: it isn't there after 980 and has come by 1080. A press
  // takes it away.
  editor.Advance(100);
  EXPECT_TRUE(editor.FindText("Delete: Delete current preset."));
  editor.Press(button);
  editor.Advance(300);
  EXPECT_FALSE(editor.FindText("Delete: Delete current preset."));
}

TEST_F(Window, TellsOfNewVersions) {
  const auto answer = [&](const char* latest) {
    LocalServer server;
    if (latest) {
      server.Serve("/version.json", std::string("{\"latest_fx_version\": \"") + latest + "\"}");
    } else {
      server.Hang("/version.json");
    }
    // The port differs from server to server, so the settings are written first and the window is
    // opened again before the click.
    WriteFile(GetFxSettingsPath(),
              "[News]\nnewsServerHost=localhost\nnewsServerPort=" + std::to_string(server.Port()) +
                  "\nproductPageUrl=https://quendry.example/fx\n");
    editor.Advance(10'000);
    Reopen();
    Click(kTagUpdate);
    if (!latest) return editor.Close();  // nobody waits for the answer any more
    // The answer takes real time while the editor's clock moves only by Advance, so the loop does
    // both. It gives up after 1000 rounds of 5 ms, and the checks that follow then fail on
    // "CHECKING".
    for (int i = 0; i < 1000 && TextAt(At(kTagUpdate)) == "CHECKING"; ++i) {
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
      editor.Advance(20);
    }
  };
  answer("1.0.0");
  EXPECT_EQ(TextAt(At(kTagUpdate)), "CURRENT");
  EXPECT_TRUE(desktop.opened.empty());
  answer("1.0.1");
  EXPECT_EQ(TextAt(At(kTagUpdate)), "UPDATE");
  EXPECT_EQ(desktop.opened, std::vector<std::string>{"https://quendry.example/fx"});
  // The window closes while the request still hangs. The test passes if closing it and tearing
  // everything down come to an end.
  answer(nullptr);
}

}  // namespace
}  // namespace fxedition
