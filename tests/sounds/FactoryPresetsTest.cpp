#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <map>

#include "framework/os/Folders.h"
#include "persistence/presets/PresetLibrary.h"
#include "plugin/Zarvine.h"
#include "support/PresetPhrase.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"

namespace fs = std::filesystem;

namespace {

constexpr const char* kFolders[] = {"Bass",   "Bells", "Keys",   "Leads",
                                    "Motion", "Pads",  "Plucks", "Start"};

// A user who finds what the build has made.
struct FactoryUser {
  FactoryUser() { setenv("XDG_DATA_DIRS", share.c_str(), 1); }

  const UserFolder user;
  const std::string share = fs::path(iplug::ModuleFolder()).parent_path() / "share";
  const std::string presets = share + "/Quendry/Zarvine/Factory Content/Factory Presets";
};

std::vector<std::string> PresetsIn(const std::string& folder) {
  std::vector<std::string> files;
  for (const auto& entry : fs::directory_iterator(folder)) files.push_back(entry.path());
  std::sort(files.begin(), files.end());
  return files;
}

}  // namespace

TEST(FactoryContent, AFirstStartShowsItAndCopiesNothing) {
  const FactoryUser factory;
  TestHost host;
  auto& synth = host.Make<zarvine::Zarvine>();
  std::vector<std::string> names;
  for (const iplug::PresetEntry& entry : synth.presetLibrary.Entries()) {
    if (entry.path.starts_with(factory.presets)) names.push_back(entry.name);
  }
  EXPECT_EQ(names, std::vector<std::string>(std::begin(kFolders), std::end(kFolders)));
  for (const char* folder : {"presets/user presets", "presets/imported", "Samples"}) {
    EXPECT_TRUE(fs::is_empty(factory.user / folder)) << folder;
  }
  synth.presetLibrary.LoadNextPreset();
  EXPECT_TRUE(synth.presetLibrary.CurrentPresetPath().starts_with(factory.presets + "/Bass/"));
}

class FactoryPresets : public testing::TestWithParam<const char*> {};

TEST_P(FactoryPresets, SoundAsTheyShould) {
  const FactoryUser factory;
  std::map<double, std::string> byLoudness;
  for (const std::string& file : PresetsIn(factory.presets + "/" + GetParam())) {
    SCOPED_TRACE(fs::path(file).stem().string());
    const SoundFigures heard = MeasurePhrase(PlayPresetPhrase(file));
    EXPECT_LT(heard.peak, -6);
    EXPECT_LT(heard.constant, -60);
    EXPECT_LT(heard.click, -40);
    EXPECT_LT(heard.rest, -60);
    byLoudness[heard.loudness] = file;
  }
  ASSERT_FALSE(byLoudness.empty());
  const auto &quiet = *byLoudness.begin(), &loud = *byLoudness.rbegin();
  EXPECT_LE(loud.first - quiet.first, 3) << loud.second << " beside " << quiet.second;
}

INSTANTIATE_TEST_SUITE_P(All, FactoryPresets, testing::ValuesIn(kFolders),
                         [](const auto& folder) { return std::string(folder.param); });
