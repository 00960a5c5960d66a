#include "fxedition/state/FxPresetLibrary.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "fxedition/PlayedEffect.h"

namespace fxedition {
namespace {

constexpr int kMix = 2256;

class FxPresets : public testing::Test {
 protected:
  // Saves a preset that is known by its delay's mix.
  void Save(const std::string& name, double mix) {
    fx.GetParam(kMix)->Set(mix);
    EXPECT_TRUE(library.SavePresetAs(name));
  }
  std::string InUser(const std::string& file) { return GetFxUserPresetsFolder() + "/" + file; }
  double Mix() { return fx.ParamValue(kMix); }

  PlayedEffect played;
  ZarvineFX& fx = played.fx;
  FxPresetLibrary& library = *fx.presetLibrary;
};

TEST_F(FxPresets, AreSavedAndSteppedThrough) {
  EXPECT_EQ(library.CurrentCategory(), "Init");
  EXPECT_EQ(library.CurrentDisplayName(), "Default");
  library.LoadNextPreset();  // there is none
  Save("a", 10);
  Save("b!", 20);
  Save("c", 30);
  EXPECT_EQ(std::filesystem::file_size(InUser("b.fxp")), 271'704u);
  EXPECT_EQ(library.CurrentCategory(), "user presets");
  EXPECT_EQ(library.CurrentDisplayName(), "c");
  library.LoadNextPreset();
  EXPECT_EQ(Mix(), 30);
  library.LoadPreviousPreset();
  EXPECT_EQ(Mix(), 20);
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
  EXPECT_TRUE(library.RenamePreset(InUser("a.fxp"), "b", true));
  EXPECT_EQ(library.CurrentPresetPath(), InUser("b.fxp"));
  EXPECT_FALSE(std::filesystem::exists(InUser("a.fxp")));
}

TEST_F(FxPresets, AreImportedAlsoOntoThemselves) {
  Save("a", 10);
  EXPECT_TRUE(library.ImportPresetFile(InUser("a.fxp")));
  EXPECT_EQ(library.CurrentCategory(), "imported");
  const std::string imported = library.CurrentPresetPath();
  EXPECT_TRUE(library.ImportPresetFile(imported));
  EXPECT_EQ(library.CurrentPresetPath(), imported);
  WriteFile(InUser("broken.fxp"), "CcnK");
  EXPECT_FALSE(library.ImportPresetFile(InUser("broken.fxp")));
  EXPECT_EQ(library.CurrentPresetPath(), imported);
  EXPECT_FALSE(std::filesystem::exists(GetFxImportedPresetsFolder() + "/broken.fxp"));

  library.LoadPresetFile(InUser("a.fxp"));
  Save("a", 20);  // another one of the same name
  EXPECT_TRUE(library.ImportPresetFile(InUser("a.fxp")));
  EXPECT_EQ(library.CurrentDisplayName(), "a_2");
  EXPECT_TRUE(library.LoadPresetFile(imported));
  EXPECT_EQ(Mix(), 10);
}

}  // namespace
}  // namespace fxedition
