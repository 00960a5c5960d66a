// Whole sessions of somebody at the window.
#include <gtest/gtest.h>

#include "framework/os/Files.h"
#include "support/ScriptTool.h"
#include "support/Sound.h"

namespace {

struct Session : testing::Test {
  ScriptTool tool{"editor"};

  // The loudest frame of a recording.
  double Peak(const std::string& name) {
    const Sound sound = Sound::Load(tool.folder / name);
    double peak = 0;
    for (size_t c = 0; c < sound.channels.size(); ++c) peak = std::max(peak, sound.Peak(int(c)));
    return peak;
  }
};

TEST_F(Session, ASwitchIsPressedTakenBackAndPressedAgain) {
  const auto result = tool.Run(
      "size 1740 1154 1\nget 21\nclick #21\nget 21\nkey Z ctrl\nget 21\nkey Y ctrl\nget 21\n");
  ASSERT_EQ(result.status, 0) << result.output;
  std::vector<std::string> lines;
  for (size_t start = 0, end; (end = result.output.find('\n', start)) != std::string::npos;) {
    lines.push_back(result.output.substr(start, end - start));
    start = end + 1;
  }
  ASSERT_EQ(lines.size(), 4u) << result.output;
  EXPECT_NE(lines[0], lines[1]);
  EXPECT_EQ(lines[0], lines[2]);
  EXPECT_EQ(lines[1], lines[3]);
}

TEST_F(Session, ASampleIsDroppedBesideTheOscillatorsChosenAndPlayed) {
  Sound wave{.channels = {std::vector<double>(48000)}};
  for (size_t i = 0; i < 48000; ++i) wave.channels[0][i] = i % 100 < 50 ? 0.5 : -0.5;
  ASSERT_TRUE(wave.SaveWav(tool.folder / "a wave.wav"));
  const auto result = tool.Run(
      "drop 900 5 a wave.wav\nmenu\nchoose OSC 1\nwait 100\nclick 'Slice & Import'\nwait 100\nget "
      "1\nwait 200\nout before.wav\n"
      "press @1\nwait 300\nrelease\nout after.wav\n");
  ASSERT_EQ(result.status, 0) << result.output;
  EXPECT_EQ(result.output.substr(0, 29), "Import Shared File To...\t0\t0\t") << result.output;
  EXPECT_NE(result.output.find("\tSample\n"), std::string::npos) << result.output;
  EXPECT_LT(Peak("before.wav"), 1e-6f);
  EXPECT_GT(Peak("after.wav"), 0.01f);
}

TEST_F(Session, ASongSoundsAsLoudOnceItIsRenderedToATrack) {
  const auto result = tool.Run(R"(size 1740 1154 1
wait 500
set 2200 0.5
score 0 0 2 60 60
wait 200
click 'MIDI SEQ'
wait 500
key Space
wait 1500
key Space
wait 1000
out song.wav
click 'RENDER'
wait 500
choose Render to Track
wait 1000
wheel 900 600 30
wait 200
click 'OSC 1'+86,-13
wait 200
key Space
wait 1500
out both.wav
)");
  ASSERT_EQ(result.status, 0) << result.output;
  const Sound both = Sound::Load(tool.folder / "both.wav");
  const double song = Peak("song.wav");
  EXPECT_GT(song, 0.01);
  EXPECT_NEAR(both.Peak(0, both.Frames() - 2 * 48000, both.Frames()), song, song / 20);
}

TEST_F(Session, TheWindowComesBackAsItWasLeft) {
  EXPECT_EQ(tool.Run("size 1000 700 0.75\nwait 100\nclick @9958\n").status, 0);
  const std::string controls = tool.Run("controls\n").output;
  // But for the even number of pixels that every window gets.
  EXPECT_NE(controls.find("\nIPanelControl\t-1\t-1\t0\t0\t1000\t704\t"), std::string::npos)
      << controls.substr(0, 200);
}

TEST_F(Session, TheSameScriptGivesTheSameBytes) {
  const std::string script =
      "size 1740 1154 1\npress @1\nwait 500\nshot a.png\nout a.wav\nrelease\ncontrols\n";
  const auto play = [&] {
    ScriptTool fresh("editor");
    std::string all = fresh.Run(script).output, part;
    for (const char* name : {"a.png", "a.wav"}) {
      EXPECT_TRUE(iplug::ReadWholeFile(fresh.folder / name, part));
      all += part;
    }
    return all;
  };
  EXPECT_TRUE(play() == play());
}

}  // namespace
