#include "media/MediaPaths.h"

#include <gtest/gtest.h>

#include "support/UserFolder.h"

namespace zarvine {
namespace {

TEST(MediaPaths, FindThePathInADroppedText) {
  const ScratchFolder folder;
  WriteFile(folder / "50%41.wav", "x");
  WriteFile(folder / "\xE9t\xE9.wav", "x");  // not UTF-8, and so on the disk
  WriteFile(folder / "\xC3\xBC.wav", "x");
  const std::pair<std::string, std::string> cases[] = {
      {" \t\"/a/b c.wav\" \r\nmore", "/a/b c.wav"},
      {"<file:///C:/My%20Music/a.wav>", "C:/My Music/a.wav"},
      {"file:///home/a%c3%a4.wav", "/home/a\xC3\xA4.wav"},
      {"'/a.wav'", "/a.wav"},
      {"\"", "\""},
      {"  \n", ""},
      {"file://", ""},
      {"/a%2", "/a%2"},
      {"/a%zz%20b", "/a%zz b"},
      {"/a%00b.wav", "/a%00b.wav"},
      {folder / "50%41.wav", folder / "50%41.wav"},  // its own name
      {folder / "\xE9t\xE9.wav", folder / "\xE9t\xE9.wav"},
      {folder / "\xFC.wav", folder / "\xC3\xBC.wav"},  // stored in the bytes of Windows
      {std::string("/a\0b", 4), "/a"},
  };
  for (const auto& [text, path] : cases) EXPECT_EQ(NormalizeDroppedPath(text), path);
  EXPECT_EQ(NormalizeDroppedPath(std::string(5000, 'a')).size(), 5000u);
}

TEST(MediaPaths, KnowVideosByTheirLastExtension) {
  for (const char* name : {"a.mp4", "A.MOV", "a.b.WebM", "x.3gp"})
    EXPECT_TRUE(IsVideoFileName(name));
  for (const char* name : {"a.mp4.txt", "mp4", "a.mp4/b", "a.wav", ""})
    EXPECT_FALSE(IsVideoFileName(name));
}

TEST(MediaPaths, FilesOfAnotherComputerAreFoundAgain) {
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

TEST(MediaPaths, AFactorySampleIsNeverTheUsersOwn) {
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

TEST(MediaPaths, WhatOnlyHasTheSameNameIsTold) {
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
