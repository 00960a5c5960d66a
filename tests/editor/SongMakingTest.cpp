// Somebody opens the program, writes a song and renders it.
#include <gtest/gtest.h>

#include <cmath>

#include "media/VideoMedia.h"
#include "support/ScriptTool.h"
#include "support/Sound.h"

namespace {

constexpr int kBeat = 24'000;   // frames at 120 BPM
constexpr double kTone = 3000;  // Hz

double Pitch(int key) { return 440 * std::exp2((key - 69) / 12.0); }

// What a person does, with the time that it takes.
std::string Unhurried(const std::string& lines) {
  std::string script = "size 1740 1154 1\nwait 200\n";
  for (const char c : lines) script += c == '\n' ? "\nwait 500\n" : std::string(1, c);
  return script;
}

TEST(SongMaking, FromAnEmptyProjectToASongAndAFilm) {
  ScriptTool studio("editor"), friends("editor");
  Sound tone{.channels = {std::vector<double>(kBeat)}};
  for (int i = 0; i < kBeat; ++i)
    tone.channels[0][size_t(i)] = std::sin(2 * M_PI * kTone * i / 48000) / 2;
  ASSERT_TRUE(tone.SaveWav(studio.folder / "tone.wav"));

  // The loop is the first bar; the timeline's beats are 96 units apart.
  const auto written = studio.Run(Unhurried(R"(click #237
click 'MIDI SEQ'
click 'OSC 1'+180,0
drag 'OSC 1'+232,0 'OSC 1'+520,0
double 'OSC 1'+360,0
click 'C4'+100,0
click 'A3'+500,0
click 'E3'+1300,0
click 'BACK'
click 'OSC 2'+360,0
double 'OSC 2'+360,0
click 'G3'+100,0
click 'BACK'
click '+ ADD AUDIO TRACK'
wheel 'OSC 8'+400,0 -9
click 'AUDIO 1'+470,0
answer tone.wav
choose Sample Import...
wheel 'OSC 8'+400,0 9
click 'OSC 1'+120,16
click 'Cutoff 1'
choose Volume 1
click 'DRAW'
drag 'OSC 1'+400,108 'OSC 1'+540,108
click 'DRAW'
drag 'OSC 1'+142,-48 'OSC 1'+515,-48
click 'SAVE AS'
type My Song
key Enter
)"));
  ASSERT_EQ(written.status, 0) << written.output;

  const std::string preset =
      studio.folder / ".local/share/Zarvine/presets/user presets/My Song.fxp";
  const auto rendered = friends.Run(Unhurried("click 'LOAD'\nanswer " + preset + R"(
choose Import File (.fxp)
click 'MIDI SEQ'
click 'RENDER'
answer song.wav
choose Render to File
click 'RENDER'
answer film.mp4
choose AV Render to File
)"));
  ASSERT_EQ(rendered.status, 0) << rendered.output;

  const Sound song = Sound::Load(friends.folder / "song.wav");
  EXPECT_EQ(song.Frames(), 4 * kBeat);
  // On the last beat stands the tone; the automation has faded the note there out.
  const double pitches[] = {Pitch(60), Pitch(57), Pitch(55), kTone};
  for (int beat = 0; beat < 4; ++beat) {
    const int start = beat * kBeat, end = start + kBeat / 8;
    EXPECT_NEAR(song.Frequency(0, start, end), pitches[beat], pitches[beat] / 100) << beat;
    const double before = beat > 0 ? song.Peak(0, start - kBeat / 50, start) : 0;
    EXPECT_LT(before, song.Peak(0, start, end) / 10) << beat;
  }

  std::string error;
  const auto film = ZarvineVideoMedia::CreateReader(friends.folder / "film.mp4", error, 0, false);
  ASSERT_TRUE(film) << error;
  EXPECT_NEAR(film->Info().videoLength, 2, 0.05);
  EXPECT_NEAR(film->Info().audioLength, 2, 0.05);
}

}  // namespace
