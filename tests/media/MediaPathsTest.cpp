#include "media/MediaPaths.h"

#include <gtest/gtest.h>

#include "framework/os/Text.h"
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

TEST(MediaPaths, ANewFileFitsBesideAnotherOfTheLongestName) {
  const ScratchFolder folder;
  std::string name = "sliced_";
  for (int i = 0; i < 80; ++i) name += "\xE9\x9F\xB3";
  const std::string first = UnusedPath(folder.Path(), name, ".wav");
  WriteFile(first, "x");
  const std::string second = UnusedPath(folder.Path(), name, ".wav");
  WriteFile(second + ".vlink", "x");
  EXPECT_EQ(ReadFile(first) + ReadFile(second + ".vlink"), "xx");
  EXPECT_NE(second, first);
  EXPECT_TRUE(iplug::IsValidUtf8(second));
}

}  // namespace
}  // namespace zarvine
