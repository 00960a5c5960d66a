#include <gtest/gtest.h>

#include "framework/os/Files.h"
#include "support/ScriptTool.h"

namespace {

TEST(EditorTool, PlaysTheKeyboardAndTellsWhatItSees) {
  ScriptTool tool("editor");
  const auto result = tool.Run(
      "size 1000 700 1\npress @1\nwait 200\nout key.wav\nrelease\nshot window.png\n"
      "set 2200 0.3\nget 2200\ntexts @9983\nhint @9995\ncontrols\n");
  EXPECT_EQ(result.status, 0);
  EXPECT_NE(result.output.find(
                "2200\t0.3\t0.15\t0.30\nx1.00\nPitch Bend: Bend pitch up or down.\nclass\ttag\t"),
            std::string::npos)
      << result.output;
  EXPECT_NE(result.output.find("\nForwardingKeyboardControl\t1\t-1\t"), std::string::npos);
  std::string sound, picture;
  ASSERT_TRUE(iplug::ReadWholeFile(tool.folder / "key.wav", sound));
  EXPECT_GT(sound.size(), 9600u * 8);
  EXPECT_NE(sound.find_first_not_of('\0', 1000), std::string::npos);
  ASSERT_TRUE(iplug::ReadWholeFile(tool.folder / "window.png", picture));
  EXPECT_TRUE(picture.starts_with("\x89PNG"));
}

TEST(EditorTool, ShowsTheEffectsEdition) {
  const auto result = ScriptTool("editor").Run(
      "edition effects\nwait 60\nsize 1000 700 1\nboard off\nboard on\nhint @9999+15,15\n"
      "set 2256 20\nget 2256");
  EXPECT_EQ(result.output, "Resize Handle: Drag to resize the window.\n2256\t20\t0.2\t20.0 %\n");
}

TEST(EditorTool, NamesTheLineOfAFault) {
  const char* const faults[][2] = {
      {"press @77", "the control with tag 77 doesn't exist"},
      {"press 5", "Y is missing"},
      {"click @1+5", "no place: @1+5"},
      {"key Escape", "unknown key: Escape"},
      {"release", "no button is held"},
      {"choose Saw", "no menu is open"},
      {"drag #2350 5 5", "no control for parameter 2350 is in reach"},
      {"frames 100", "unknown command: frames"},
      {"edition effects", "edition must be the first command"},
      {"board off", "only the effects edition has such a board"},
      {"load missing", "no readable state: missing"},
  };
  ScriptTool tool("editor");
  for (const auto& [line, message] : faults) {
    const auto result = tool.Run("wait 20\n" + std::string(line));
    EXPECT_EQ(result.status, 1);
    EXPECT_EQ(result.output, "editor: line 2: " + std::string(message) + "\n");
  }
}

}  // namespace
