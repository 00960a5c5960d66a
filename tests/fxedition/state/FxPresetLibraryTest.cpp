/*
 * Runs the preset library against real files: saving, stepping, renaming, deleting, importing and
 * the first copy of the factory presets. Most tests tell presets apart by one parameter, which
 * they set before saving and read back after loading. What counts as the current preset runs
 * through them all, because it decides which file may be replaced, what name is shown and whether
 * that name bears a mark.
 */
#include "fxedition/state/FxPresetLibrary.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <functional>

#include "fxedition/PlayedEffect.h"

namespace fxedition {
namespace {

constexpr int kMix = 2256;

class FxPresets : public testing::Test {
 protected:
  // Saves a preset that is known by its delay's mix.
  void Save(const std::string& name, double mix) {
    fx.GetParam(kMix)->Set(mix);
    // Without the second argument a save fails if the name belongs to another preset, so a test
    // has to use new names or have that preset loaded.
    EXPECT_TRUE(library.SavePresetAs(name));
  }
  std::string InUser(const std::string& file) { return GetFxUserPresetsFolder() + "/" + file; }
  double Mix() { return fx.ParamValue(kMix); }

  // Must stay the first member, since the two references below are initialised from it.
  PlayedEffect played;
  ZarvineFX& fx = played.fx;
  FxPresetLibrary& library = *fx.presetLibrary;
};

TEST_F(FxPresets, AreSavedAndSteppedThrough) {
  EXPECT_EQ(library.CurrentCategory(), "Init");
  EXPECT_EQ(library.CurrentDisplayName(), "Default");
  library.LoadNextPreset();  // there is none
  Save("a", 10);
  // The sign doesn't get into the file name: this becomes b.fxp.
  Save("b!", 20);
  Save("c", 30);
  // Pins the size of a saved preset to the byte, so a change in what is stored shows up here.
  EXPECT_EQ(std::filesystem::file_size(InUser("b.fxp")), 271'704u);
  EXPECT_EQ(library.CurrentCategory(), "user presets");
  EXPECT_EQ(library.CurrentDisplayName(), "c");
  // "c" is the last one. Stepping on doesn't wrap round to "a", which would give 10.
  library.LoadNextPreset();
  EXPECT_EQ(Mix(), 30);
  library.LoadPreviousPreset();
  EXPECT_EQ(Mix(), 20);
  // Deleting the current preset loads a neighbour: "c" follows "b", and once "c" as the last is
  // gone, "a" is loaded. After "a" no path is left.
  EXPECT_TRUE(library.DeletePreset(InUser("b.fxp")));
  EXPECT_EQ(library.CurrentDisplayName(), "c");
  EXPECT_TRUE(library.DeletePreset(InUser("c.fxp")));
  EXPECT_EQ(Mix(), 10);
  EXPECT_TRUE(library.DeletePreset(InUser("a.fxp")));
  EXPECT_EQ(library.CurrentPresetPath(), "");
}

TEST_F(FxPresets, NeverReplaceAnotherOneUnasked) {
  Save("a", 10);
  Save("b", 20);
  EXPECT_TRUE(library.SavePresetAs("b"));  // the current one
  EXPECT_FALSE(library.SavePresetAs("a"));
  EXPECT_FALSE(library.RenamePreset(InUser("b.fxp"), "a"));
  EXPECT_TRUE(library.LoadPresetFile(InUser("a.fxp")));
  EXPECT_EQ(Mix(), 10);
  // The third argument allows replacing. The former "b" is lost, and the current path moves along
  // with the renamed file.
  EXPECT_TRUE(library.RenamePreset(InUser("a.fxp"), "b", true));
  EXPECT_EQ(library.CurrentPresetPath(), InUser("b.fxp"));
  EXPECT_FALSE(std::filesystem::exists(InUser("a.fxp")));
}

// The next day it stands there again, and so does the mark of what was changed.
TEST_F(FxPresets, AreNamedByTheStateThatAHostKeeps) {
  std::vector<uint8_t> fresh, alpha, changed;
  ASSERT_TRUE(fx.HostSaveState(fresh));
  Save("Alpha", 10);
  ASSERT_TRUE(fx.HostSaveState(alpha));
  fx.GetParam(kMix)->Set(15);
  ASSERT_TRUE(fx.HostSaveState(changed));
  // Makes another preset current, so the names expected below can only come from the loaded
  // states.
  Save("Beta", 20);
  const struct {
    const std::vector<uint8_t>& state;
    const char* name;
    double mix;
  } kStates[] = {{alpha, "Alpha", 10}, {changed, "Alpha*", 15}, {fresh, "Default", 0}};
  for (const auto& [state, name, mix] : kStates) {
    ASSERT_TRUE(fx.HostLoadState(state.data(), state.size()));
    EXPECT_EQ(library.CurrentDisplayName(), name);
    EXPECT_EQ(Mix(), mix);
  }
}

TEST_F(FxPresets, AreMarkedWhileTheSoundIsAnotherOne) {
  const auto isMarked = [this] { return library.CurrentDisplayName().ends_with("*"); };
  EXPECT_FALSE(isMarked());
  Save("a", 10);
  EXPECT_FALSE(isMarked());
  // The page and the view belong to the display, so they must not set the mark.
  fx.GetParam(kParamReverbPage)->Set(1);  // which knobs are shown
  fx.vocoderView = 1;
  EXPECT_FALSE(isMarked());
  // One change of each kind: a parameter, a macro's name, the pedals' order and a link. Loading
  // the file again after each one clears the mark, so each is tested alone.
  const std::function<void()> changes[] = {[this] { fx.GetParam(kMix)->Set(11); },
                                           [this] { fx.SetMacroName(2, "Air"); },
                                           [this] {
                                             fx.ArrangePedals({{9}, {0}});
                                           },
                                           [this] { fx.links.macroGlobalLinks[1][20] = 0.5; }};
  for (const auto& change : changes) {
    change();
    EXPECT_TRUE(isMarked());
    library.LoadPresetFile(InUser("a.fxp"));
    EXPECT_FALSE(isMarked());
  }
  changes[1]();
  library.LoadStartPreset();
  EXPECT_FALSE(isMarked());
  // Macros are counted from 0, so number 2 is shown as "Macro 3".
  EXPECT_EQ(fx.MacroName(2), "Macro 3");
  std::filesystem::remove(InUser("a.fxp"));
  library.TakeStoredPath(InUser("a.fxp"));
  EXPECT_TRUE(isMarked());  // no file has it
}

// A state may name any file.
TEST_F(FxPresets, OutsideTheirFolderAreNeverTouched) {
  const ScratchFolder elsewhere;
  const std::string outside = elsewhere / "Mine.fxp";
  Save("Mine", 10);
  std::filesystem::rename(InUser("Mine.fxp"), outside);
  const std::string before = ReadFile(outside);
  library.TakeStoredPath(outside);
  // Makes the sound differ from the file outside, so that writing to it would change the bytes
  // compared at the end.
  fx.GetParam(kMix)->Set(20);
  EXPECT_FALSE(library.RenamePreset(outside, "Yours", true));
  EXPECT_FALSE(library.DeletePreset(outside));
  // This path begins with the presets folder but climbs out of it, so comparing the beginning of a
  // path is not enough to refuse it.
  EXPECT_FALSE(library.DeletePreset(GetFxPresetsFolder() + "/../../" +
                                    std::filesystem::path(outside).filename().string()));
  // Saving under the current name goes to the user folder, not back to where the preset was loaded
  // from.
  EXPECT_TRUE(library.SavePresetAs(library.CurrentName(), true));
  EXPECT_EQ(library.CurrentPresetPath(), InUser("Mine.fxp"));
  EXPECT_EQ(ReadFile(outside), before);
}

// Files of such names come from elsewhere: nobody could type them here.
TEST_F(FxPresets, KeepTheNamesOfTheirFiles) {
  Save("Pad 3", 10);
  Save("other", 20);
  std::filesystem::rename(InUser("other.fxp"), InUser("Pad #3.fxp"));
  EXPECT_TRUE(library.LoadPresetFile(InUser("Pad #3.fxp")));
  fx.GetParam(kMix)->Set(30);
  // If the # were dropped like the ! of "b!", this would land in "Pad 3". The values 10 and 30
  // below show that each file kept its own sound.
  EXPECT_TRUE(library.SavePresetAs("Pad #3"));
  EXPECT_TRUE(library.LoadPresetFile(InUser("Pad 3.fxp")));
  EXPECT_EQ(Mix(), 10);
  EXPECT_TRUE(library.LoadPresetFile(InUser("Pad #3.fxp")));
  EXPECT_EQ(Mix(), 30);
}

TEST_F(FxPresets, AreImportedAlsoOntoThemselves) {
  Save("a", 10);
  EXPECT_TRUE(library.ImportPresetFile(InUser("a.fxp")));
  EXPECT_EQ(library.CurrentCategory(), "imported");
  const std::string imported = library.CurrentPresetPath();
  // The file is already in the imported folder, so it keeps its path and gets no numbered copy.
  EXPECT_TRUE(library.ImportPresetFile(imported));
  EXPECT_EQ(library.CurrentPresetPath(), imported);
  // Only the four letters that an fxp file opens with. The failed import must leave the current
  // preset as it was and no file behind.
  WriteFile(InUser("broken.fxp"), "CcnK");
  EXPECT_FALSE(library.ImportPresetFile(InUser("broken.fxp")));
  EXPECT_EQ(library.CurrentPresetPath(), imported);
  EXPECT_FALSE(std::filesystem::exists(GetFxImportedPresetsFolder() + "/broken.fxp"));

  // Makes "a" current again, which lets the next save replace it unasked.
  library.LoadPresetFile(InUser("a.fxp"));
  Save("a", 20);  // another one of the same name
  // The name is taken by a preset with another sound, so the new one becomes "a_2" and the earlier
  // import still has its 10.
  EXPECT_TRUE(library.ImportPresetFile(InUser("a.fxp")));
  EXPECT_EQ(library.CurrentDisplayName(), "a_2");
  EXPECT_TRUE(library.LoadPresetFile(imported));
  EXPECT_EQ(Mix(), 10);
}

// What the user changed or deleted stays so.
TEST(FxFactoryPresets, AreCopiedOnceWithTheMakingOfTheFolder) {
  const UserFolder user;
  const std::string factory = user.FactoryContent() + "/Effect Chains/";
  WriteFile(factory + "Slap.fxp", "slap");
  WriteFile(factory + "Glue.fxp", "glue");
  // Each call makes a new host and effect, like starting the program again, and lists the entries
  // in the library's order.
  const auto start = [] {
    TestHost host;
    auto& fx = host.Make<ZarvineFX>();
    std::vector<std::string> names;
    for (const iplug::PresetEntry& entry : fx.presetLibrary->Entries()) names.push_back(entry.name);
    return names;
  };
  EXPECT_EQ(start(), (std::vector<std::string>{"imported", "user presets", "Glue", "Slap"}));
  std::filesystem::remove(GetFxPresetsFolder() + "/Glue.fxp");
  WriteFile(GetFxPresetsFolder() + "/Slap.fxp", "mine");
  // Added once the presets folder exists, so the second start must not copy it, nor bring back
  // "Glue" or overwrite "Slap".
  WriteFile(factory + "New.fxp", "new");
  EXPECT_EQ(start(), (std::vector<std::string>{"imported", "user presets", "Slap"}));
  EXPECT_EQ(ReadFile(GetFxPresetsFolder() + "/Slap.fxp"), "mine");
  for (const auto& entry : std::filesystem::directory_iterator(GetFxDataFolder())) {
    EXPECT_FALSE(entry.path().filename().string().starts_with("presets.")) << "left over";
  }
}

}  // namespace
}  // namespace fxedition
