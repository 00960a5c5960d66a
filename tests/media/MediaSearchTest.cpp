#include "media/MediaSearch.h"

#include <gtest/gtest.h>

#include "support/UserFolder.h"

namespace zarvine {
namespace {

TEST(MediaSearch, FilesOfAnotherComputerAreFoundAgain) {
  const UserFolder user;
  const SampleFolders folders{user / "Recorded", user / "Samples", user / "User Samples",
                              user / "Imported Samples"};
  WriteFile(user / "User Samples/a/x.wav", "1");
  WriteFile(user / "User Samples/b/x.wav", "2");
  WriteFile(user / "Imported Samples/Pack/y 100%25.wav", "3");
  WriteFile(user / "Render/song/z.wav", "4");
  const auto find = [&](const std::string& path) { return FindMediaFile(path, folders); };
  EXPECT_EQ(find("C:\\Users\\Me\\AppData\\User Samples\\a\\x.wav"), user / "User Samples/a/x.wav");
  EXPECT_EQ(find("C:\\Users\\Me\\AppData\\user samples\\b\\x.wav"), user / "User Samples/b/x.wav");
  EXPECT_EQ(find("/elsewhere/y 100%25.wav"), user / "Imported Samples/Pack/y 100%25.wav");
  EXPECT_EQ(find("D:/z.wav"), user / "Render/song/z.wav");
  EXPECT_EQ(find("D:\\nowhere.wav"), "D:\\nowhere.wav");
  EXPECT_EQ(find(user / "User Samples/a"), user / "User Samples/a") << "what exists stays";
  EXPECT_EQ(find(""), "");
}

TEST(MediaSearch, AFactorySampleIsNeverTheUsersOwn) {
  const UserFolder user;
  const SampleFolders folders{user / "Recorded", user.FactoryContent() + "/Factory Samples",
                              user / "User Samples", user / "Imported Samples"};
  WriteFile(folders.samples + "/Kick.wav", "factory");
  WriteFile(user / "User Samples/Kick.wav", "own");
  const std::string kick = folders.samples + "/Kick.wav";
  EXPECT_EQ(FindMediaFile("Factory Samples/Kick.wav", folders), kick);
  EXPECT_EQ(FindMediaFile("/builder/share/Factory Samples/Kick.wav", folders), kick);
  EXPECT_EQ(FindMediaFile("/elsewhere/Kick.wav", folders), user / "User Samples/Kick.wav");
}

TEST(MediaSearch, WhatOnlyHasTheSameNameIsTold) {
  const UserFolder user;
  const SampleFolders folders{user / "Recorded", user / "Samples", user / "User Samples", ""};
  WriteFile(user / "User Samples/drums/kick.wav", "1");
  MediaSearch search(folders);
  EXPECT_FALSE(search.Find("C:\\User Samples\\drums\\kick.wav").isOther) << "moved with its folder";
  EXPECT_EQ(search.Notice(), "");
  const auto found = search.Find("/media/stick/kick.wav");
  EXPECT_TRUE(found.isOther);
  EXPECT_EQ(found.path, user / "User Samples/drums/kick.wav");
  EXPECT_EQ(search.Notice(),
            "/media/stick/kick.wav is not there. Another sound of the same name plays meanwhile.");
}

}  // namespace
}  // namespace zarvine
