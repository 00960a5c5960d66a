#include "persistence/DataFolders.h"

#include <gtest/gtest.h>

#include <chrono>

#include "media/SampleFolders.h"
#include "persistence/FolderSync.h"
#include "plugin/Zarvine.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"

namespace zarvine {
namespace {

namespace fs = std::filesystem;
using std::chrono::hours;

void MakeOlder(const std::string& path, int hoursAgo) {
  fs::last_write_time(path, fs::last_write_time(path) - hours(hoursAgo));
}

// A folder "resources" in the current one, as if the program had been started beside it.
class DataFolders : public testing::Test {
 protected:
  DataFolders() { fs::current_path(program.Path()); }
  ~DataFolders() override { fs::current_path(before); }

  void Start() {
    TestHost host;
    folders = host.Make<Zarvine>().sampleFolders;
  }

  const fs::path before = fs::current_path();
  const ScratchFolder program;
  const UserFolder user;
  const std::string presets = program / "resources/Factory Presets/";
  SampleFolders folders;
};

TEST_F(DataFolders, AFirstStartMakesThemAndASecondChangesNothing) {
  WriteFile(presets + "Bass/Deep.fxp", "deep");
  WriteFile(program / "resources/Factory Samples/kick.wav", "kick");
  MakeOlder(presets + "Bass/Deep.fxp", 5);
  Start();
  EXPECT_EQ(ReadFile(user / "presets/Bass/Deep.fxp"), "deep");
  EXPECT_EQ(ReadFile(user / "Samples/kick.wav"), "kick");
  for (const char* folder : {"presets/user presets", "presets/imported", "Imported Samples",
                             "Recorded", "User Samples"}) {
    EXPECT_TRUE(fs::is_directory(user / folder)) << folder;
  }
  EXPECT_TRUE(fs::exists(user / "settings.ini"));
  EXPECT_EQ(folders.samples, user / "Samples");

  // Whatever a start writes is a new file.
  std::map<std::string, fs::path> links;
  for (const auto& entry : fs::recursive_directory_iterator(user / "")) {
    if (!entry.is_regular_file()) continue;
    links[entry.path()] = program / std::to_string(links.size());
    fs::create_hard_link(entry, links[entry.path()]);
  }
  EXPECT_GE(links.size(), 3u);
  Start();
  for (const auto& [file, link] : links) EXPECT_TRUE(fs::equivalent(file, link)) << file;
}

TEST_F(DataFolders, WhatTheUserSavedOverStaysWhateverAnUpdateBrings) {
  const std::string kick = program / "resources/Factory Samples/kick.wav";
  WriteFile(presets + "a.fxp", "factory");
  WriteFile(kick, "factory");
  MakeOlder(kick, 5);
  Start();
  for (const std::string& copy : {user / "presets/a.fxp", user / "Samples/kick.wav"}) {
    WriteFile(copy, "the user's own");
    MakeOlder(copy, 10);
  }
  WriteFile(presets + "b.fxp", "new");
  Start();
  EXPECT_EQ(ReadFile(user / "presets/a.fxp"), "the user's own");
  EXPECT_EQ(ReadFile(user / "Samples/kick.wav"), "the user's own");
  EXPECT_EQ(ReadFile(user / "presets/b.fxp"), "new");
}

TEST_F(DataFolders, InstalledFactoryContentIsUsedInPlace) {
  for (const char* folder : {"/Factory Presets/a.fxp", "/Factory Samples/a.wav"}) {
    WriteFile(user.FactoryContent() + folder, "a");
  }
  WriteFile(user.FactoryContent() + "/Zarvine_AWTables.bin", "");
  WriteFile(presets + "b.fxp", "b");
  Start();
  EXPECT_EQ(folders.samples, user.FactoryContent() + "/Factory Samples");
  EXPECT_FALSE(fs::exists(user / "presets/a.fxp"));
  EXPECT_FALSE(fs::exists(user / "presets/b.fxp"));
}

TEST_F(DataFolders, OldRecordingsMoveWithoutReplacingAny) {
  for (const char* name :
       {"record_1.wav", "record_2.wav", "sample_key_60.wav", "my record_3.wav"}) {
    WriteFile(user / "Samples/" + name, "old");
  }
  WriteFile(user / "Recorded/record_2.wav", "other");
  Start();
  EXPECT_EQ(ReadFile(user / "Recorded/record_1.wav"), "old");
  EXPECT_EQ(ReadFile(user / "Recorded/sample_key_60.wav"), "old");
  EXPECT_EQ(ReadFile(user / "Recorded/record_2.wav"), "other");
  EXPECT_EQ(ReadFile(user / "Samples/record_2.wav"), "old");
  EXPECT_TRUE(fs::exists(user / "Samples/my record_3.wav"));
  EXPECT_FALSE(fs::exists(user / "Samples/record_1.wav"));
}

TEST_F(DataFolders, AFolderThatCannotBeMadeDoesNotStopTheStart) {
  WriteFile(user / "presets", "in the way");
  WriteFile(presets + "a.fxp", "a");
  Start();
  EXPECT_EQ(ReadFile(user / "presets"), "in the way");
}

TEST(FolderSync, LinksLeadNowhere) {
  const ScratchFolder folder;
  WriteFile(folder / "from/a.wav", "");
  WriteFile(folder / "outside", "secret");
  fs::create_symlink(folder / "outside", folder / "from/link");
  fs::create_directory_symlink(folder.Path(), folder / "from/loop");
  SyncFolderRecursive(folder / "from", folder / "to");
  EXPECT_EQ(ReadFile(folder / "to/link"), "secret");
  EXPECT_FALSE(fs::exists(folder / "to/loop"));
}

TEST(FolderSync, ADamagedOrOlderCopyIsMadeAnew) {
  const ScratchFolder folder;
  const std::string source = folder / "source", copy = folder / "copy";
  WriteFile(source, "whole");
  WriteFile(copy, "half");
  MakeOlder(source, 5);
  CopyFileIfChanged(source, copy);
  EXPECT_EQ(ReadFile(copy), "whole");
  WriteFile(copy, "other");  // newer, of the same size
  CopyFileIfChanged(source, copy);
  EXPECT_EQ(ReadFile(copy), "other");
  MakeOlder(copy, 10);
  CopyFileIfChanged(source, copy);
  EXPECT_EQ(ReadFile(copy), "whole");
}

}  // namespace
}  // namespace zarvine
