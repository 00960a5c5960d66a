#include "framework/os/Files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "framework/os/Folders.h"
#include "support/FullDisk.h"
#include "support/ScratchFolder.h"

namespace iplug {
namespace {

namespace fs = std::filesystem;

int FilesIn(const std::string& folder) {
  return int(std::distance(fs::directory_iterator(folder), fs::directory_iterator()));
}

TEST(Files, TheOldFileStaysUntilTheNewOneIsWhole) {
  const ScratchFolder folder;
  const std::string path = folder / "settings.ini";
  ASSERT_TRUE(WriteWholeFile(path, "old"));
  std::string content;
  {
    SafeFile abandoned(path);
    abandoned.Write("half");
  }
  EXPECT_TRUE(ReadWholeFile(path, content));
  EXPECT_EQ(content, "old");

  SafeFile file(path);
  file.Write("new ");
  file.Write("content");
  EXPECT_TRUE(file.Commit());
  EXPECT_TRUE(ReadWholeFile(path, content));
  EXPECT_EQ(content, "new content");
  EXPECT_EQ(FilesIn(folder.Path()), 1);
}

TEST(Files, AWriteThatFailsIsReportedAndLeavesNothing) {
  const ScratchFolder folder;
  const std::string path = folder / "large";
  ASSERT_TRUE(WriteWholeFile(path, "old"));

  {
    const FullDisk disk(1000);
    EXPECT_FALSE(WriteWholeFile(path, std::string(5000, 'x')));
  }
  std::string content;
  EXPECT_TRUE(ReadWholeFile(path, content));
  EXPECT_EQ(content, "old");
  EXPECT_EQ(FilesIn(folder.Path()), 1);
  EXPECT_FALSE(WriteWholeFile(folder / "missing/file", "x"));
  EXPECT_FALSE(ReadWholeFile(folder.Path(), content));
}

TEST(Files, TheUsersLinksAndRightsStay) {
  const ScratchFolder folder;
  fs::create_directory(folder / "synced");
  const std::string kept = folder / "synced/song.fxp", link = folder / "song.fxp";
  ASSERT_TRUE(WriteWholeFile(kept, "old"));
  fs::permissions(kept, fs::perms(0640));
  fs::create_symlink("synced/song.fxp", link);
  EXPECT_TRUE(WriteWholeFile(link, "new"));
  std::string content;
  EXPECT_TRUE(ReadWholeFile(kept, content));
  EXPECT_EQ(content, "new");
  EXPECT_TRUE(fs::is_symlink(link));
  EXPECT_EQ(fs::status(kept).permissions(), fs::perms(0640));

  EXPECT_TRUE(CopyReplacing(kept, link));  // what is imported doesn't write through it
  EXPECT_FALSE(fs::is_symlink(link));

  fs::permissions(kept, fs::perms(0444));
  EXPECT_FALSE(WriteWholeFile(kept, "newer"));
  EXPECT_TRUE(WriteWholeFile(folder / std::string(255, 'x'), "the longest name"));
}

TEST(Files, ManyAreFlushedAtOnce) {
  const ScratchFolder folder;
  std::vector<std::string> paths;
  for (int i = 0; i < 100; ++i) {
    paths.push_back(folder / std::to_string(i));
    ASSERT_TRUE(WriteWholeFile(paths.back(), "x", Links::kReplaced, Flush::kLater));
  }
  EXPECT_TRUE(FlushFiles(paths));
  fs::remove(paths[70]);
  EXPECT_FALSE(FlushFiles(paths));
}

TEST(Files, AFileIsMovedIntoPlaceWhenItIsFinished) {
  const ScratchFolder folder;
  const std::string path = folder / "song.wav";
  ASSERT_TRUE(WriteWholeFile(path, "old"));
  std::string content;
  {
    const PartialFile abandoned(path);
    ASSERT_TRUE(WriteWholeFile(abandoned.Name(), "half"));
  }
  EXPECT_TRUE(ReadWholeFile(path, content));
  EXPECT_EQ(content, "old");
  const PartialFile finished(path);
  ASSERT_TRUE(WriteWholeFile(finished.Name(), "new"));
  EXPECT_TRUE(finished.Commit());
  EXPECT_TRUE(ReadWholeFile(path, content));
  EXPECT_EQ(content, "new");
  EXPECT_EQ(FilesIn(folder.Path()), 1);
  EXPECT_FALSE(PartialFile(folder / "missing/song.wav").Commit());
}

TEST(Files, WhatAKilledProgramLeftGoesAfterADay) {
  const ScratchFolder folder;
  const auto leave = [&](const std::string& name, int hours) {
    ASSERT_TRUE(WriteWholeFile(folder / name, "half"));
    fs::last_write_time(folder / name,
                        fs::file_time_type::clock::now() - std::chrono::hours(hours));
  };
  std::string name;
  {
    const SafeFile open(folder / "song");
    name = fs::directory_iterator(folder.Path())->path().filename();
  }
  leave(name, 25);
  leave(".unfinished-1-2.tmp", 1);  // somebody may still write it
  leave(".1-2.tmp", 25);            // another program's
  leave(".unfinished-1-2.tmp.wav", 25);
  { const PartialFile next(folder / "song"); }
  EXPECT_FALSE(fs::exists(folder / name));
  EXPECT_EQ(FilesIn(folder.Path()), 3);
}

TEST(Files, OnlyPlainFilesAreRead) {
  const ScratchFolder folder;
  ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
  std::string content;
  EXPECT_FALSE(ReadWholeFile(folder / "pipe", content)) << "nobody will ever write into it";
  EXPECT_FALSE(ReadWholeFile("/dev/zero", content));
}

TEST(Files, AMoveReplacesTheTargetAlsoOnAnotherVolume) {
  const ScratchFolder folder;
  std::vector<std::string> targets = {folder / "target"};
  struct stat here {
  }, there{};
  const bool otherVolume = stat(folder.Path().c_str(), &here) == 0 &&
                           stat("/dev/shm", &there) == 0 && here.st_dev != there.st_dev &&
                           access("/dev/shm", W_OK) == 0;
  if (otherVolume) targets.push_back("/dev/shm/zarvine-test-" + std::to_string(getpid()));
  for (const std::string& target : targets) {
    ASSERT_TRUE(WriteWholeFile(folder / "source", "moved"));
    ASSERT_TRUE(WriteWholeFile(target, "replaced"));
    EXPECT_TRUE(MoveReplacing(folder / "source", target));
    std::string content;
    EXPECT_TRUE(ReadWholeFile(target, content));
    EXPECT_EQ(content, "moved");
    EXPECT_FALSE(fs::exists(folder / "source"));
    fs::remove(target);
  }
  EXPECT_FALSE(MoveReplacing(folder / "missing", folder / "target"));
}

TEST(Files, TemporaryFilesAreNewAndPrivate) {
  const std::string first = UniqueTempFile("zarvine", ".wav");
  const std::string second = UniqueTempFile("zarvine", ".wav");
  EXPECT_NE(first, second);
  EXPECT_EQ(fs::path(first).extension(), ".wav");
  struct stat info {};
  ASSERT_EQ(stat(first.c_str(), &info), 0);
  EXPECT_EQ(info.st_mode & 0777, 0600u);
  fs::remove(first);
  fs::remove(second);
  EXPECT_EQ(UniqueTempFile("a/b", ""), "");
}

class Folders : public testing::Test {
 protected:
  void SetUp() override {
    for (const char* name : kNames) {
      const char* value = std::getenv(name);
      mBefore.push_back(value ? value : "");
    }
  }
  void TearDown() override {
    for (size_t i = 0; i < std::size(kNames); ++i) setenv(kNames[i], mBefore[i].c_str(), 1);
  }
  static constexpr const char* kNames[] = {"XDG_DATA_HOME", "XDG_DATA_DIRS", "HOME"};
  std::vector<std::string> mBefore;
};

TEST_F(Folders, FollowTheEnvironment) {
  const ScratchFolder scratch;
  setenv("XDG_DATA_HOME", (scratch / "data/").c_str(), 1);
  EXPECT_EQ(UserDataFolder(), scratch / "data");
  setenv("XDG_DATA_HOME", "relative", 1);
  setenv("HOME", "/home/somebody", 1);
  EXPECT_EQ(UserDataFolder(), "/home/somebody/.local/share");

  setenv("XDG_DATA_DIRS", (scratch / "a:" + scratch / "b").c_str(), 1);
  const std::string prefix = scratch / "prefix";
  EXPECT_EQ(CommonDataFolder(prefix + "/bin"), "/usr/local/share");
  fs::create_directories(prefix + "/share/Quendry");
  for (const char* module : {"/bin", "/lib/vst", "/lib/vst3/A.vst3/Contents/x86_64-linux"}) {
    EXPECT_EQ(CommonDataFolder(prefix + module), prefix + "/share") << module;
  }
  fs::create_directories(scratch / "b/Quendry");
  EXPECT_EQ(CommonDataFolder(prefix + "/bin"), scratch / "b");
}

TEST_F(Folders, TheModuleIsFoundFromAnyWorkingFolder) {
  const fs::path program = fs::read_symlink("/proc/self/exe");
  const fs::path before = fs::current_path();
  fs::current_path("/");
  EXPECT_EQ(ModuleFolder(), program.parent_path());
  fs::current_path(before);
}

}  // namespace
}  // namespace iplug
