#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <filesystem>

#include "framework/media/WavFile.h"
#include "framework/os/Files.h"
#include "support/MediaFiles.h"
#include "support/ScriptTool.h"
#include "support/Sound.h"

namespace {

class RenderTool : public testing::Test, protected ScriptTool {
 protected:
  RenderTool() : ScriptTool("render") {}
  using ScriptTool::Run;
  std::vector<float> Read(const std::string& name, int channels) {
    const Sound sound = Sound::Load(folder / name);
    EXPECT_EQ(int(sound.channels.size()), channels);
    return sound.Interleaved();
  }
};

TEST_F(RenderTool, PlaysANoteAtItsFrameAndTellsHowItWent) {
  const Result result =
      Run("# one note\n"
          "rate 44100\nblock 100\nframes 1050\nout note.wav\n"
          "note 300 69 100 600\nparam 0 9999 at 20\ntempo 90\n");
  EXPECT_EQ(result.status, 0) << result.output;
  EXPECT_NE(result.output.find("{\"frames\": 1050, \"seconds\": 0.0238095, "), std::string::npos)
      << result.output;
  EXPECT_NE(result.output.find("\"allocations\": 0}\n"), std::string::npos) << result.output;
  const std::vector<float> samples = Read("note.wav", 2);
  ASSERT_EQ(samples.size(), 2100u);
  const auto first = std::find_if(samples.begin(), samples.end(), [](float s) { return s != 0; });
  EXPECT_GE(first - samples.begin(), 2 * 300);
  EXPECT_LT(first - samples.begin(), 2 * 310);
}

TEST_F(RenderTool, TheSameScriptGivesTheSameBytes) {
  const std::string script = "frames 4800\nchannels all\nnote 0 60 100 2000\nmidi 9 0xE0 127 127\n";
  std::string first, second;
  Run(script + "out sound.wav\nsave state");
  ASSERT_TRUE(iplug::ReadWholeFile(folder / "sound.wav", first));
  Run("load state\n" + script + "out sound.wav");
  ASSERT_TRUE(iplug::ReadWholeFile(folder / "sound.wav", second));
  EXPECT_EQ(first, second);
  Run("load state\nframes 1\nsave sound.fxp");
  Run("load sound.fxp\n" + script + "out sound.wav");
  ASSERT_TRUE(iplug::ReadWholeFile(folder / "sound.wav", second));
  EXPECT_EQ(first, second) << "from a preset";
  EXPECT_EQ(Read("sound.wav", 20).size(), 20u * 4800);
}

TEST_F(RenderTool, PlaysTheEffectsEdition) {
  iplug::WavWriter file(folder / "click.wav", 48000, 1, iplug::WavWriter::Format::Float32);
  const float click = 0.5f;
  file.Write(&click, 1);
  ASSERT_TRUE(file.Close());
  Result result =
      Run("edition effects\nframes 30000\ninput click.wav\nparam 2256 100\nout echo.wav\n"
          "save echo.fxp\nparameters all.txt");
  EXPECT_EQ(result.status, 0) << result.output;
  const std::vector<float> echo = Read("echo.wav", 2);
  EXPECT_EQ(echo[2 * 24000], 0.5f);
  EXPECT_EQ(echo[2 * 24000 + 1], 0.5f);
  std::string params;
  ASSERT_TRUE(iplug::ReadWholeFile(folder / "all.txt", params));
  EXPECT_NE(params.find("\n2256\tDelay Mix\t%\t100.0\n"), std::string::npos);
  EXPECT_EQ(std::filesystem::file_size(folder / "echo.fxp"), 271'704u);

  result = Run("edition effects\nframes 9600\nload echo.fxp\nnote 0 69 100 9600\nout note.wav");
  EXPECT_EQ(result.status, 0) << result.output;
  EXPECT_NE(result.output.find("\"voices\": 1"), std::string::npos) << result.output;

  Run("frames 1\nsave instrument.fxp");
  result = Run("edition effects\nframes 1\nload instrument.fxp");
  EXPECT_EQ(result.status, 1);
  EXPECT_EQ(result.output, "render: line 3: no readable state: instrument.fxp\n");
  EXPECT_EQ(Run("edition effects\nframes 1\nplay").status, 1);
}

TEST_F(RenderTool, TheInstrumentPlaysAPresetOfTheEffectsEdition) {
  Run("edition effects\nframes 1\nparam 2256 50\nsave echo.fxp");
  const Result result = Run("frames 30000\nload echo.fxp\nnote 0 69 100 4800\nout echo.wav");
  EXPECT_EQ(result.status, 0) << result.output;
  const Sound out = Sound::Load(folder / "echo.wav");
  EXPECT_GT(out.Peak(0, 24000, 28800), 0.5 * out.Peak(0, 0, 4800));
}

TEST_F(RenderTool, PlaysAnArrangement) {
  std::vector<float> tone(48000);
  for (size_t i = 0; i < tone.size(); ++i) tone[i] = i % 100 < 50 ? 0.5f : -0.5f;
  iplug::WavWriter file(folder / "a tone.wav", 48000, 1, iplug::WavWriter::Format::Float32);
  file.Write(tone.data(), tone.size());
  ASSERT_TRUE(file.Close());
  // Half a second is a beat.
  const Result result =
      Run("frames 120000\nout song.wav\n"
          "score 0 1 0.25 69 100\nautomate 0 -4 0 0.5\nautomate 8 2200 0 0.5\n"
          "clip 3 1 a tone.wav\nloop 0 4\nplay 0.5\nstop at 100000\n");
  EXPECT_EQ(result.status, 0) << result.output;
  const std::vector<float> samples = Read("song.wav", 2);
  const auto level = [&](double beat) {  // in the hundredth of a beat from here on
    float peak = 0;
    for (size_t i = size_t((beat - 0.5) * 48000); i < size_t((beat - 0.49) * 48000); ++i) {
      peak = std::max(peak, std::abs(samples[i]));
    }
    return peak;
  };
  EXPECT_EQ(level(0.98), 0);
  EXPECT_GT(level(1.1), 0.01);
  EXPECT_LT(level(2.9), 1e-6);
  EXPECT_GT(level(3.1), 0.1);
  EXPECT_LT(level(4.1), 0.01) << "the loop";
  EXPECT_LT(level(5), 1e-6) << "stopped";
}

TEST_F(RenderTool, RendersSongsAndFilms) {
  MakeMediaFile(folder / "film.mov", "-f lavfi -i testsrc=s=320x240:d=2 -f lavfi -i sine=d=2");
  const std::string song = "rate 44100\nvideo 0 film.mov\nscore 0 0 4 60 100\nloop 0 2\n";
  const Result sound = Run(song + "song song.wav\nframes 100\n");
  EXPECT_EQ(sound.status, 0) << sound.output;
  EXPECT_TRUE(sound.output.starts_with("{\"song\": 1, \"work\": ")) << sound.output;
  EXPECT_NE(sound.output.find("{\"frames\": 100"), std::string::npos);
  EXPECT_EQ(Read("song.wav", 2).size(), 2u * 44100);
  EXPECT_EQ(Run(song + "song song.MP4").status, 0);
  std::string film;
  EXPECT_TRUE(iplug::ReadWholeFile(folder / "song.MP4", film));
  EXPECT_GT(film.size(), 50'000u) << "the test picture is in it";
  EXPECT_EQ(Run("song missing/song.wav").output,
            "render: line 1: can't be written: missing/song.wav\n");
}

TEST_F(RenderTool, NamesTheLineOfAFaultBeforeItRenders) {
  const std::array<const char*, 2> faults[] = {
      {"score 9 0 1 60 100", "the track must lie within 0 and 8: 9"},
      {"automate 0 10 600 1", "the beat must lie within 0 and 512"},
      {"clip 0 4 missing.wav", "no readable sound: missing.wav. There is no such file."},
      {"clip 0 4 .", "no readable sound: .. It is a folder."},
      {"sample 1 /dev/zero", "no readable sound: /dev/zero. It is no plain file."},
      {"sample 1 script",
       "no readable sound: script. It holds no sound or video that can be read."},
      {"fly 3", "unknown command: fly"},
      {"note 0 60 100", "the length is missing"},
      {"note 0 60 loud 10", "the velocity is no whole number: loud"},
      {"midi 0 0x90 128 1", "the first data byte must lie within 0 and 127: 128"},
      {"midi 0 0xF0 1", "the status must lie within 128 and 239: 0xF0"},
      {"param 3503 1", "the parameter must lie within 0 and 3502: 3503"},
      {"param 0 1 until 5", "\"at\" expected instead of until"},
      {"tempo 120x", "the tempo is no number: 120x"},
      {"block 256 512", "more than block takes"},
      {"load missing", "no readable state: missing"},
      {"input missing.wav", "no readable sound: missing.wav. There is no such file."},
      {"out missing/sound.wav", "can't be written: missing/sound.wav"},
  };
  for (const auto& [line, message] : faults) {
    const Result result = Run("frames 10\nout sound.wav\n" + std::string(line) + "\n");
    EXPECT_EQ(result.status, 1);
    EXPECT_EQ(result.output, "render: line 3: " + std::string(message) + "\n");
  }
  EXPECT_EQ(Run("").output, "render: frames is missing\n");
}

}  // namespace
