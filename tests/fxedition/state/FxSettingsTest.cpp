/*
 * The window's settings go through the settings file here: what is written reads back, sections of
 * others survive a write, and each value that makes no sense gives way to its default alone. The
 * tests put raw text at the settings path, read it, and compare either the struct or the file.
 * Both hold a UserFolder while they do.
 */
#include "fxedition/state/FxSettings.h"

#include <gtest/gtest.h>

#include "support/UserFolder.h"

namespace fxedition {
namespace {

TEST(FxSettings, KeepTheWindowAndWhatOthersWrote) {
  const UserFolder user;
  WriteSettingsFile({800, 600.5, 0.75});
  EXPECT_EQ(ReadFile(GetFxSettingsPath()), "[Window]\nwidth=800\nheight=600.5\nscale=0.75\n");
  const std::string news = "[News]\nnewsServerHost=localhost\n";
  // Height and scale are missing here and the lines end in CRLF. The next write fills in 1024 and
  // 0.5 and leaves the news as they were.
  WriteFile(GetFxSettingsPath(), "[Window]\r\nwidth=900\r\n" + news);
  WindowSettings settings = ReadSettingsFile();
  EXPECT_EQ(settings.width, 900);
  EXPECT_EQ(settings.scale, 0.5f);  // missing
  WriteSettingsFile(settings);
  EXPECT_EQ(ReadFile(GetFxSettingsPath()), "[Window]\nwidth=900\nheight=1024\nscale=0.5\n" + news);
  settings.wantedWidth = 1740;
  WriteSettingsFile(settings);
  EXPECT_EQ(ReadSettingsFile().wantedWidth, 1740);
  EXPECT_EQ(ReadSettingsFile().wantedHeight, 0);
}

TEST(FxSettings, AreReadAsFarAsTheyMakeSense) {
  const UserFolder user;
  const struct {
    const char* file;
    WindowSettings expected;
  } kFiles[] = {{"", {}},
                {"width=800px\nheight=9\nscale=3\n", {800, 1024, 0.5}},
                {"width=abc\nscale=1\n", {}},
                {" width=800\nscale=1\n", {1740, 1024, 1}}};
  // No file here has a [Window] heading, yet its keys count. "800px" gives 800, while a space
  // before the key hides it, so that width stays 1740.
  for (const auto& [file, expected] : kFiles) {
    WriteFile(GetFxSettingsPath(), file);
    const WindowSettings settings = ReadSettingsFile();
    EXPECT_EQ(settings.width, expected.width) << file;
    EXPECT_EQ(settings.height, expected.height) << file;
    EXPECT_EQ(settings.scale, expected.scale) << file;
  }
}

}  // namespace
}  // namespace fxedition
