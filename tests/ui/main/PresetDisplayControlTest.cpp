/*
 * Plays a user at the preset display and its buttons, and checks the outcome in the preset
 * library, in the parameters, on disk and in the message boxes. The fixture first writes two
 * presets with different master volumes, "Loud" (1) and "Quiet" (0.25), so the volume tells which
 * one is really loaded, beyond the name shown. Clicks go through a TestEditor, whose clock moves
 * by Advance; menus, dialogs and double clicks depend on it, so the waits between steps matter.
 * File dialogs get their answer from FakeDesktop, which has to be given before the dialog is asked
 * for.
 */
#include "ui/main/PresetDisplayControl.h"

#include <gtest/gtest.h>

#include "framework/core/PresetFile.h"
#include "persistence/presets/PresetFolders.h"
#include "plugin/OfflineRender.h"
#include "plugin/Settings.h"
#include "plugin/Zarvine.h"
#include "support/FakeDesktop.h"
#include "support/TestEditor.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"
#include "ui/kit/IPopupMenuControl.h"
#include "ui/oscillator/CustomWaveEditor.h"
#include "ui/routing/FXOverlay.h"
#include "ui/shell/ControlTags.h"
#include "ui/shell/Editor.h"

namespace zarvine {
namespace {

// Members are built in the order they stand and destroyed in reverse: the user folder is there
// before the plugin is made and outlasts it, and library refers into plugin, so it has to follow
// it.
struct PresetDisplay : testing::Test {
  UserFolder user;
  FakeDesktop desktop;
  TestHost host;
  Zarvine& plugin = host.Make<Zarvine>();
  PresetLibrary& library = plugin.presetLibrary;

  PresetDisplay() {
    Write("Loud", 1);
    Write("Quiet", 0.25);
    library.Rescan();
  }
  // Saves a preset from a second plugin on a host of its own, so the plugin under test keeps its
  // state and doesn't know the file until Rescan. A failed ASSERT leaves only this function; the
  // calling test goes on.
  static void Write(const std::string& name, double volume) {
    TestHost other;
    auto& source = other.Make<Zarvine>();
    source.GetParam(kParamMasterVolume)->Set(volume);
    iplug::ByteChunk state;
    ASSERT_TRUE(source.SerializeState(state));
    std::filesystem::create_directories(GetUserPresetsFolder());
    ASSERT_TRUE(WriteFxpFile(GetUserPresetsFolder() + "/" + name + ".fxp", name, state));
  }
  static std::string PathOf(const std::string& name) {
    return GetUserPresetsFolder() + "/" + name + ".fxp";
  }
  double Volume() const { return plugin.ParamValue(kParamMasterVolume); }

  // Measured from the right edge and the vertical middle: At(display, 10, -10) lies 10 left of the
  // edge and 10 above the middle, a positive down lies below it.
  static TestEditor::Point At(const IControl* control, float fromRight, float down) {
    return {control->mRECT.R - fromRight, control->mRECT.CentreY() + down};
  }
  // Texts of the way through the open menu.
  static bool Choose(TestEditor& editor, const std::vector<std::string>& texts) {
    auto* menu = static_cast<IPopupMenuControl*>(editor.Graphics().GetPopupPresenter());
    // The panels below are read only while a menu is open.
    if (menu->IsFree()) return false;
    const IPopupMenu* level = menu->Panels().front().menu;
    std::vector<int> way;
    for (const std::string& text : texts) {
      // A text that isn't found adds nothing to the way, and after an item without a submenu level
      // is null, so further texts find nothing either. Both leave the way shorter than the texts,
      // which the comparison of sizes turns into false. {"user presets", "Quiet", "Load"} needs
      // three indices, one for each level.
      for (int i = 0; level && i < level->Count(); ++i) {
        if (level->GetItem(i).text != text) continue;
        way.push_back(i);
        level = level->GetItem(i).subMenu.get();
        break;
      }
    }
    return way.size() == texts.size() && menu->Choose(way);
  }
};

TEST_F(PresetDisplay, ArrowsAndSwipesAskBeforeAChangeIsLost) {
  TestEditor editor(plugin);
  IControl* display = editor.Find(kTagPresetDisplay);
  // The arrows lie one above the other near the right edge: the lower half steps forward, the
  // upper half back.
  const auto next = At(display, 10, 10), previous = At(display, 10, -10);
  editor.Click(next);
  EXPECT_EQ(library.CurrentDisplayName(), "Loud");
  // No time passes between the two clicks, yet they have to count as two steps, although a double
  // click on the name renames.
  editor.Click(next);  // soon after the first
  EXPECT_EQ(Volume(), 0.25);

  // From here a change would be lost, so the arrow first asks. No has to keep both the preset and
  // the mark of the change; Yes goes back from "Quiet" to "Loud", volume 1.
  plugin.stateModified = true;
  editor.Click(previous);
  editor.AnswerBox(kResultNo);
  EXPECT_EQ(Volume(), 0.25);
  EXPECT_TRUE(plugin.stateModified);
  editor.Click(previous);
  editor.AnswerBox(kResultYes);
  EXPECT_EQ(Volume(), 1);

  const TestEditor::Point name{display->mRECT.L + 20, display->mRECT.CentreY()};
  // A swipe of 40 to the right steps on like the arrow, from "Loud" to "Quiet".
  editor.Press(name);
  editor.Drag({name.x + 40, name.y});
  editor.Release({name.x + 40, name.y});
  EXPECT_EQ(library.CurrentDisplayName(), "Quiet");
  // Mostly downward, 10 left and 30 down: neither a swipe nor a click. The wait of 400 is as long
  // as the one after which the menu test finds its menu open, so a late menu would be noticed.
  editor.Press(name);
  editor.Drag({name.x - 10, name.y + 30});
  editor.Release({name.x - 10, name.y + 30});
  editor.Advance(400);
  EXPECT_EQ(library.CurrentDisplayName(), "Quiet");
  EXPECT_TRUE(editor.Graphics().GetPopupPresenter()->IsFree());
}

TEST_F(PresetDisplay, ALongNameKeepsItsStar) {
  TestEditor editor(plugin);
  // The second name has letters that take more than one byte in UTF-8, so cutting it by bytes
  // could split a letter.
  for (const std::string name : {"Wide Meadows With Mammoths", "Übergrößenträgerähnlich"}) {
    Write(name, 1);
    library.Rescan();
    ASSERT_TRUE(library.LoadPresetFile(PathOf(name)));
    for (const int panels : {0, 1}) {  // the large top bar, and two rows of small buttons
      plugin.settings.hideTopPanel = panels;
      // The setting is written directly, so the layout has to be asked for by hand.
      plugin.editor->Layout();
      const auto shown = [&](bool isModified) {
        plugin.stateModified = isModified;
        editor.Advance(100);
        return editor.Pixels().pixels;
      };
      // The two pictures differ only by the star of a modified preset; equal pixels mean that the
      // long name has pushed it out. Each call sets the flag itself, so it doesn't matter which
      // argument is evaluated first.
      EXPECT_NE(shown(false), shown(true)) << name << " " << panels;
    }
  }
}

TEST_F(PresetDisplay, AsksBeforeASongThatRendersIsLost) {
  TestEditor editor(plugin);
  const auto next = At(editor.Find(kTagPresetDisplay), 10, 10);
  const auto reset = TestEditor::CentreOf(editor.Find(kTagPresetReset));
  const std::string question =
      "The song is being rendered. Change the preset and throw the file away?";
  // Both ways of leaving a preset have to ask. The first round goes on to "Loud", the second
  // resets from there.
  for (const auto& button : {next, reset}) {
    OfflineRenderJob job;
    // The questions below need a render that is still running when the button is clicked, so its
    // end lies far off.
    job.endBeat = 512;
    job.path = user / "film.mp4";
    job.withVideo = true;
    ASSERT_TRUE(plugin.StartOfflineRender(job));
    // Without unsaved changes the render's question is the only one to come.
    plugin.stateModified = false;
    const std::string before = library.CurrentDisplayName();
    editor.Click(button);
    EXPECT_EQ(editor.Graphics().GetMessageBox().Text(), question);
    editor.AnswerBox(kResultNo);
    EXPECT_TRUE(plugin.offlineRender.active);
    EXPECT_EQ(library.CurrentDisplayName(), before);

    // Now there are two things to lose and two questions in a row. The first Yes must not stop the
    // render; only the second one does, and then the preset changes.
    plugin.stateModified = true;
    editor.Click(button);
    editor.AnswerBox(kResultYes);
    EXPECT_TRUE(plugin.offlineRender.active) << "the other question may still be answered with No";
    editor.AnswerBox(kResultYes);
    EXPECT_FALSE(plugin.offlineRender.active);
    EXPECT_NE(library.CurrentDisplayName(), before);
  }
}

TEST_F(PresetDisplay, TheMenuLoadsExportsAndDeletes) {
  TestEditor editor(plugin);
  IControl* display = editor.Find(kTagPresetDisplay);
  const TestEditor::Point name{display->mRECT.L + 20, display->mRECT.CentreY()};
  // The wait before the click keeps it from pairing with an earlier one into a double click, which
  // would rename. The next wait lets the menu open. A true result means only that the items were
  // found and chosen, not that the action succeeded.
  const auto choose = [&](const std::vector<std::string>& texts) {
    editor.Advance(1000);
    editor.Click(name);
    editor.Advance(400);
    const bool chosen = Choose(editor, texts);
    editor.Advance(20);  // dialogs answer later
    return chosen;
  };
  ASSERT_TRUE(choose({"user presets", "Quiet", "Load"}));
  EXPECT_EQ(Volume(), 0.25);

  desktop.AnswerNext(user / "all.zip");
  ASSERT_TRUE(choose({"Export Presets"}));
  EXPECT_TRUE(std::filesystem::exists(user / "all.zip"));
  // The folder doesn't exist, so the archive can't be written, and this has to be told in a box.
  // It is closed before the next menu is opened.
  desktop.AnswerNext(user / "no folder/all.zip");
  ASSERT_TRUE(choose({"Export Presets"}));
  EXPECT_TRUE(editor.Graphics().GetMessageBox().IsOpen());
  editor.AnswerBox(kResultOK);

  ASSERT_TRUE(choose({"user presets", "Quiet", "Delete"}));
  EXPECT_EQ(editor.Graphics().GetMessageBox().Text(), "You are about to delete preset 'Quiet'");
  editor.AnswerBox(kResultCancel);
  EXPECT_TRUE(std::filesystem::exists(PathOf("Quiet")));
  ASSERT_TRUE(choose({"user presets", "Quiet", "Delete"}));
  editor.AnswerBox(kResultOK);
  EXPECT_FALSE(std::filesystem::exists(PathOf("Quiet")));
  // "Quiet" was the loaded preset, so its deletion also has to move the display on to the one that
  // is left.
  EXPECT_EQ(library.CurrentDisplayName(), "Loud");
}

TEST_F(PresetDisplay, TheInstrumentsOwnPresetsAreNotDeleted) {
  const std::string factory = GetFactoryPresetsFolder() + "/Bass/Loud.fxp";
  std::filesystem::create_directories(GetFactoryPresetsFolder() + "/Bass");
  // copy_file throws if the folder is missing, so that is made first. The copy shares its name
  // with the user's "Loud"; only the path tells them apart.
  std::filesystem::copy_file(PathOf("Loud"), factory);
  library.Rescan();
  ASSERT_TRUE(library.LoadPresetFile(factory));
  TestEditor editor(plugin);
  editor.Click(TestEditor::CentreOf(editor.Find(kTagPresetDelete)));
  // Even a confirmed deletion has to leave the factory file in place.
  editor.AnswerBox(kResultOK);
  EXPECT_TRUE(std::filesystem::exists(factory));
}

TEST_F(PresetDisplay, EachPresetIsHeardWhileAPhrasePlays) {
  constexpr int kPresets = 12;
  // The volumes climb from 0.05 to 0.6 in steps of 0.05.
  for (int i = 0; i < kPresets; ++i) Write("Step " + std::to_string(i), 0.05 * (i + 1));
  library.Rescan();
  // This sets only the place in the list; the first click then reaches "Step 0". The loop also
  // expects "Step 10" after "Step 9", where plain text order would put it after "Step 1".
  library.SetCurrentPresetPath(PathOf("Quiet"));  // the one before them
  TestEditor editor(plugin);
  const auto next = At(editor.Find(kTagPresetDisplay), 10, 10);
  double before = 0;
  for (int i = 0; i < kPresets; ++i) {
    editor.Click(next);
    EXPECT_EQ(library.CurrentDisplayName(), "Step " + std::to_string(i));
    host.Note(60, 100, 0, 9000);
    // What sounds right after the change is rendered but not measured, so a rest of the preset
    // before doesn't count.
    host.Render(4800);
    const double peak = host.Render(9600).Peak();
    // A new name over the old sound would give no higher peak and fail here.
    EXPECT_GT(peak, before);
    before = peak;
  }
}

TEST_F(PresetDisplay, ADoubleClickRenames) {
  ASSERT_TRUE(library.LoadPresetFile(PathOf("Quiet")));
  plugin.stateModified = true;
  TestEditor editor(plugin);
  IControl* display = editor.Find(kTagPresetDisplay);
  const TestEditor::Point name{display->mRECT.L + 20, display->mRECT.CentreY()};
  const auto rename = [&](const std::string& text) {
    editor.DoubleClick(name);
    ASSERT_EQ(editor.Graphics().TextEntryOwner(), display);
    editor.Type(text);
    editor.KeyDown(IKeyPress::kEnter);
  };
  // The name is taken, so nothing may happen to "Quiet" before the answer, nor after a No.
  rename("Loud");
  EXPECT_EQ(editor.Graphics().GetMessageBox().Text(),
            "The preset 'Loud' already exists. Overwrite?");
  editor.AnswerBox(kResultNo);
  EXPECT_TRUE(std::filesystem::exists(PathOf("Quiet")));
  // A free name moves the file without the question. The star stays, since renaming doesn't settle
  // the unsaved change.
  rename("Soft");
  EXPECT_TRUE(std::filesystem::exists(PathOf("Soft")));
  EXPECT_FALSE(std::filesystem::exists(PathOf("Quiet")));
  EXPECT_EQ(library.CurrentDisplayName(), "Soft*");
}

TEST_F(PresetDisplay, ButtonsSaveImportAndReset) {
  TestEditor editor(plugin);
  const auto click = [&](int tag) { editor.Click(TestEditor::CentreOf(editor.Find(tag))); };
  plugin.SendParameterValueFromUI(kParamMasterVolume, 0.5);
  click(kTagPresetSaveAs);
  // The star marks a modified preset in the display, so it is dropped from a typed name: the file
  // is Mine.fxp.
  editor.Type("Mine*");
  editor.KeyDown(IKeyPress::kEnter);
  EXPECT_EQ(library.CurrentDisplayName(), "Mine");
  EXPECT_TRUE(std::filesystem::exists(PathOf("Mine")));

  // Reset has to close whichever overlay is open. The casts give both pointers the common type
  // that the list needs.
  for (Overlay* view : {static_cast<Overlay*>(plugin.editor->fxOverlay),
                        static_cast<Overlay*>(plugin.editor->customWaveEditor)}) {
    plugin.editor->ShowOverlay(view, true);
    editor.Advance(1000);
    click(kTagPresetReset);
    EXPECT_TRUE(view->IsHidden());
  }
  EXPECT_EQ(library.CurrentDisplayName(), "Default");
  // Back from the 0.5 set at the start, so reset has changed the sound and not only the name.
  EXPECT_EQ(Volume(), 1);

  // Moved out of the presets folder and renamed, the file is unknown to the library after the
  // rescan and can only come back by the import.
  std::filesystem::rename(PathOf("Mine"), user / "From a friend.fxp");
  library.Rescan();
  editor.Advance(1000);
  click(kTagPresetLoad);
  desktop.AnswerNext(user / "From a friend.fxp");
  ASSERT_TRUE(Choose(editor, {"Import File (.fxp)"}));
  editor.Advance(20);
  EXPECT_EQ(library.CurrentDisplayName(), "From a friend");
  const IRECT& display = editor.Find(kTagPresetDisplay)->mRECT;
  const auto texts = editor.TextsAt({display.L + 97, display.CentreY()});
  ASSERT_FALSE(texts.empty());
  EXPECT_EQ(texts.back(), "1 NEW PRESET");
}

}  // namespace
}  // namespace zarvine
