#include "framework/os/Resources.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

#include "framework/os/Files.h"
#include "framework/os/Folders.h"

using namespace iplug;

namespace {

std::string Content(std::string_view name) {
  const auto bytes = FindResource(name);
  return bytes ? std::string(bytes->begin(), bytes->end()) : "none";
}

}  // namespace

TEST(Resources, AreLinkedIn) {
  const auto font = FindResource("roboto-BOLD.ttf");
  ASSERT_TRUE(font);
  EXPECT_GT(font->size(), 100'000u);
  EXPECT_EQ((*font)[1], 1);  // TrueType begins with 0, 1, 0, 0
  EXPECT_FALSE(FindResource("no such thing.png"));
}

TEST(Resources, FilesBesideTheProgramComeFirst) {
  const std::string folder = ModuleFolder() + "/resources";
  std::error_code error;
  const bool isNew = std::filesystem::create_directory(folder, error);
  ASSERT_TRUE(WriteWholeFile(folder + "/Resource-Test.txt", "beside"));
  ASSERT_TRUE(WriteWholeFile(ModuleFolder() + "/outside-test.txt", "secret"));
  EXPECT_EQ(Content("resource-test.TXT"), "beside");
  EXPECT_EQ(Content("../outside-test.txt"), "none");
  std::filesystem::remove(folder + "/Resource-Test.txt");
  std::filesystem::remove(ModuleFolder() + "/outside-test.txt");
  if (isNew) std::filesystem::remove(folder);
}
