#include "imagesample/ImageToSampleEngine.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <fstream>

#include "imagesample/ImageFrameCache.h"
#include "imagesample/ImageSampleWork.h"
#include "imagesample/SpectrumAxis.h"
#include "plugin/Zarvine.h"
#include "support/FakeClock.h"
#include "support/PngWriter.h"
#include "support/ScratchFolder.h"
#include "support/Sound.h"
#include "support/TestHost.h"
#include "support/UserFolder.h"

namespace zarvine {
namespace {

using Progress = ImageToSampleEngine::Progress;

class ImageToSample : public testing::Test {
 protected:
  // Grey levels from a function of the place.
  template <typename Level>
  std::string Draw(int width, int height, Level&& level) {
    std::vector<uint8_t> pixels;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        pixels.insert(pixels.end(), 3, uint8_t(level(x, y)));
        pixels.push_back(255);
      }
    }
    std::string path = folder / ("picture" + std::to_string(mPictures++) + ".png");
    EXPECT_TRUE(WriteRgbaPng(path, width, height, pixels));
    return path;
  }
  // A white bar from left to right on black, between these shares of the height.
  std::string DrawBar(double top, double bottom) {
    return Draw(200, 200, [&](int, int y) { return y >= top * 200 && y < bottom * 200 ? 255 : 0; });
  }

  std::vector<uint32_t> Preview(int columns = 192, int rows = 96) {
    std::vector<uint32_t> picture;
    EXPECT_TRUE(engine.BeginPreview(settings, columns, rows));
    while (engine.StepPreview(4, picture) == Progress::Working) {
    }
    return picture;
  }

  Sound MakeSound(const std::string& path) {
    EXPECT_TRUE(engine.LoadImage(path, error)) << error;
    EXPECT_TRUE(engine.BeginSound(settings, error)) << error;
    while (engine.StepSound(error) == Progress::Working) {
    }
    Sound sound;
    sound.rate = settings.sampleRate;
    sound.channels.emplace_back(engine.Samples().begin(), engine.Samples().end());
    return sound;
  }

  ScratchFolder folder;
  ImageToSampleEngine engine;
  ImageSampleSettings settings;
  std::string error;

 private:
  int mPictures = 0;
};

TEST_F(ImageToSample, ShowsAFlatPictureDarkBlue) {
  ASSERT_TRUE(engine.LoadImage(Draw(100, 50, [](int, int) { return 255; }), error));
  const auto picture = Preview(30, 10);
  ASSERT_EQ(picture.size(), 48u * 24u);
  for (const uint32_t pixel : picture) ASSERT_EQ(pixel, 0xFF3F0000u);
  EXPECT_FALSE(engine.BeginSound(settings, error));
  EXPECT_EQ(error, "The image edge field is flat. Increase contrast or normal depth.");
}

TEST_F(ImageToSample, RepeatsOnlyWhatAChangeReaches) {
  ASSERT_TRUE(engine.LoadImage(DrawBar(0.4, 0.6), error));
  const auto first = Preview();
  const auto stageAfter = [&](auto&& change) {
    ImageSampleSettings changed = settings;
    change(changed);
    engine.BeginPreview(changed, 192, 96);
    return engine.Field().GetStage();
  };
  using S = ImageSampleSettings;
  EXPECT_EQ(stageAfter([](S& s) { s.lowNote = 40, s.durationSeconds = 2; }), 12);
  EXPECT_EQ(stageAfter([](S& s) { s.depth = 2; }), 7);
  Preview();
  EXPECT_EQ(stageAfter([](S& s) { s.exposureEv = 1; }), 3);
  // Whatever was repeated, the picture is that of a fresh engine.
  for (const float depth : {1.0f, 5.0f}) {
    settings.depth = depth, settings.mode = depth > 2;
    ImageToSampleEngine fresh;
    ASSERT_TRUE(fresh.LoadImage(engine.SourcePath(), error));
    std::vector<uint32_t> expected;
    fresh.BeginPreview(settings, 192, 96);
    while (fresh.StepPreview(4, expected) == Progress::Working) {
    }
    EXPECT_EQ(Preview(), expected);
    EXPECT_NE(expected, first);
  }
}

TEST_F(ImageToSample, MakesASampleWithoutClicksInPieces) {
  const Sound sound = MakeSound(DrawBar(0.3, 0.5));
  ASSERT_EQ(sound.Frames(), 44'100);
  EXPECT_EQ(engine.Samples().front(), 0);
  EXPECT_EQ(engine.Samples().back(), 0);
  EXPECT_NEAR(sound.Peak(), 0.98, 1e-4);
  EXPECT_LT(sound.Peak(0, 0, 20), 0.05);  // fades of 10 ms
  ASSERT_TRUE(engine.SaveWav(folder / "a.wav", settings, error)) << error;
  EXPECT_EQ(std::filesystem::file_size(folder / "a.wav"), 88'200u + 44u);
  EXPECT_FALSE(engine.SaveWav(folder / "no/a.wav", settings, error));
  EXPECT_EQ(engine.StepSound(error), Progress::Nothing);
  EXPECT_EQ(error, "Sound generation has not been started.");
}

TEST_F(ImageToSample, PlaysFilledShapesAtTheNotesOfTheirRows) {
  settings.mode = 1;
  settings.imprint = true;
  settings.lowNote = 48, settings.highNote = 72;
  // The bar lies around note 66, three quarters up.
  const Sound sound = MakeSound(DrawBar(0.22, 0.28));
  const double level = sound.LevelAt(NoteHz(66), 0, 10'000, 40'000);
  EXPECT_GT(level, 0.2);
  for (const int note : {50, 57, 62, 71}) {
    EXPECT_LT(sound.LevelAt(NoteHz(note), 0, 10'000, 40'000), level / 100) << note;
  }
  // Only on the notes of its key.
  settings.pitchClassMask = 1;
  settings.lowNote = 60, settings.highNote = 71;
  settings.imprint = false;
  const Sound c = MakeSound(Draw(100, 100, [](int x, int) { return x < 20 ? 0 : 255; }));
  EXPECT_NEAR(c.Frequency(0, 15'000, 40'000), 261.63, 0.05);
  settings.pitchClassMask = 0;
  EXPECT_FALSE(engine.BeginSound(settings, error));
  EXPECT_EQ(error, "Enable at least one harmony note inside the selected range.");
}

TEST_F(ImageToSample, PlaysTheWholeSpectrumWithoutAKey) {
  settings.customKey = false;
  settings.mode = 1;
  const Sound sound = MakeSound(DrawBar(0.4, 0.5));
  EXPECT_EQ(sound.Frames(), 44'100);
  EXPECT_NEAR(sound.Peak(), 0.98, 1e-4);
  // Half to six tenths of the way from 20 Hz to 20 kHz: 632 to 1262 Hz.
  double inside = 0, outside = 0;
  for (double hz = 30; hz < 15'000; hz *= 1.003) {
    const double level = sound.LevelAt(hz);
    double& sum = hz > 600 && hz < 1350 ? inside : outside;
    sum += level * level;
  }
  EXPECT_GT(inside, outside * 100);
}

TEST_F(ImageToSample, TurnsPicturesAndBack) {
  const std::string path = Draw(300, 200, [](int x, int y) { return (x * 7 + y * 3) % 256; });
  ASSERT_TRUE(engine.LoadImage(path, error));
  const auto first = engine.Source().rgba;
  using Turn = ImageToSampleEngine::Turn;
  engine.TransformImage(Turn::Left);
  EXPECT_EQ(engine.Source().width, 200);
  // The upper right corner is the upper left one now.
  EXPECT_EQ(engine.Source().rgba[0], first[299 * 4]);
  engine.TransformImage(Turn::Right);
  EXPECT_EQ(engine.Source().rgba, first);
  engine.TransformImage(Turn::Mirror);
  EXPECT_EQ(engine.Source().rgba[0], first[299 * 4]);
  engine.TransformImage(Turn::Flip);
  engine.TransformImage(Turn::Mirror);
  engine.TransformImage(Turn::Flip);
  EXPECT_EQ(engine.Source().rgba, first);
}

TEST_F(ImageToSample, APictureIsTurnedAgainAsItWasLeft) {
  const std::string path = Draw(30, 20, [](int x, int y) { return (x * 7 + y * 3) % 256; });
  ASSERT_TRUE(engine.LoadImage(path, error));
  int orientation = 0, seen = 0;
  // Two rounds pass through all eight orientations.
  for (const int turn : {0, 0, 0, 2, 0, 1, 1, 1, 3, 0, 3, 1, 2, 0, 2, 3}) {
    engine.TransformImage(ImageToSampleEngine::Turn(turn));
    orientation = AfterTurn(orientation, ImageToSampleEngine::Turn(turn));
    seen |= 1 << orientation;
    ImageToSampleEngine again;
    ASSERT_TRUE(again.LoadImage(path, error));
    again.Orient(orientation);
    EXPECT_EQ(again.Source().width, engine.Source().width);
    EXPECT_EQ(again.Source().rgba, engine.Source().rgba) << orientation;
  }
  EXPECT_EQ(seen, 255);

  const UserFolder user;
  TestHost host;
  auto& plugin = host.Make<Zarvine>();
  ImageSampleWork work, reopened;
  const auto open = [&](ImageSampleWork& opened, const ImageSampleSettings* stored) {
    opened.Open(plugin, 0, path, stored);
    while (opened.IsLoading()) opened.ProcessStep();
  };
  open(work, nullptr);
  work.Transform(ImageToSampleEngine::Turn::Left);
  open(reopened, &work.settings);
  EXPECT_EQ(reopened.engine.Source().rgba, work.engine.Source().rgba);
  EXPECT_EQ(reopened.engine.Source().width, 20);
}

TEST_F(ImageToSample, APictureFollowsASliderThatMovesWithEachFrame) {
  const UserFolder user;
  TestHost host;
  ImageSampleWork work;
  work.Open(host.Make<Zarvine>(), 0, DrawBar(0.3, 0.5), nullptr);
  while (work.IsBusy()) work.ProcessStep();
  work.settings.columns = 2048, work.settings.rows = 1024;  // takes many frames
  const int shown = work.energyVersion;
  for (int frame = 0; frame < 2000 && work.energyVersion < shown + 2; ++frame) {
    work.settings.exposureEv = float(frame % 100) / 100;
    work.RestartPreview("");
    work.ProcessStep();
  }
  EXPECT_EQ(work.energyVersion, shown + 2);
  while (work.IsBusy()) work.ProcessStep();
  const std::vector<uint32_t> last = work.energy;
  work.engine.BeginPreview(work.settings, 2048, 1024);
  std::vector<uint32_t> expected;
  while (work.engine.StepPreview(12, expected) == Progress::Working) {
  }
  EXPECT_EQ(last, expected) << "the end is that of the last place";
}

TEST_F(ImageToSample, SaysWhyAPictureCannotBeLoaded) {
  ASSERT_TRUE(engine.LoadImage(Draw(4000, 1000, [](int, int) { return 9; }), error));
  EXPECT_EQ(engine.Source().width, 2048);
  EXPECT_EQ(engine.Source().height, 512);
  const auto refuses = [&](const std::string& name, const std::string& content) {
    std::ofstream(folder / name) << content;
    EXPECT_FALSE(engine.LoadImage(folder / name, error)) << name;
    EXPECT_FALSE(engine.HasImage());
    return error;
  };
  std::ofstream(folder / "huge.svg") << "<svg>";
  std::filesystem::resize_file(folder / "huge.svg", 40 << 20);
  EXPECT_FALSE(engine.LoadImage(folder / "huge.svg", error));
  EXPECT_EQ(error, "The SVG file is empty or too large.");
  EXPECT_EQ(refuses("a.svg", "<svg"), "The SVG does not contain a renderable image.");
  EXPECT_EQ(refuses("a.heic", "x"), "The system could not decode this image.");
  EXPECT_EQ(refuses("a.bmp", "BM").substr(0, 23), "Unsupported image type.");
  EXPECT_FALSE(engine.LoadImage("", error));
  EXPECT_EQ(error, "No image was selected.");
}

TEST_F(ImageToSample, HearsThinLinesWhereverTheyLie) {
  settings.mode = 1;
  settings.imprint = true;
  settings.lowNote = 48, settings.highNote = 72;
  // One pixel of 1500, which 96 rows share.
  for (const int line : {370, 375, 380, 385}) {
    const std::string path = Draw(1500, 1500, [=](int, int y) { return y == line ? 255 : 0; });
    const Sound sound = MakeSound(path);
    ASSERT_GT(sound.Frames(), 0) << error;
    EXPECT_GT(sound.LevelAt(NoteHz(66), 0, 10'000, 40'000), 0.2) << line;
  }
  // Samples that were made without it get their sound again.
  settings.averages = false;
  ASSERT_TRUE(
      engine.LoadImage(Draw(1500, 1500, [](int, int y) { return y == 380 ? 255 : 0; }), error));
  EXPECT_FALSE(engine.BeginSound(settings, error));
}

TEST_F(ImageToSample, ALineHasNoGapsWhereItPassesFromRowToRow) {
  struct Drawing {
    int width, height, thickness;  // pixels
  };
  for (const auto& [width, height, thickness] : {Drawing{1600, 900, 3}, Drawing{3500, 2500, 2}}) {
    const std::string path = Draw(width, height, [&](int x, int y) {
      const int line = height / 2 + x / 100;  // black on white, nearly level
      return y >= line && y < line + thickness ? 0 : 255;
    });
    ASSERT_TRUE(engine.LoadImage(path, error));
    Preview();
    const EnergyField& field = engine.Field();
    for (int column = 0; column < field.Columns(); ++column) {
      float loudest = 0;
      for (int row = 0; row < field.Rows(); ++row) {
        loudest = std::max(loudest, field.Row(row)[column]);
      }
      EXPECT_GT(loudest, 0.3f * field.Peak()) << width << ' ' << column;
    }
  }
}

TEST_F(ImageToSample, HearsDrawingsOnTransparentGround) {
  settings.mode = 1;
  const auto draw = [&](uint8_t level) {
    std::vector<uint8_t> pixels(size_t(100 * 100 * 4), 0);
    for (size_t i = 50 * 400; i < 60 * 400; i += 4) {
      std::fill_n(pixels.begin() + ptrdiff_t(i), 3, level);
      pixels[i + 3] = 255;
    }
    EXPECT_TRUE(WriteRgbaPng(folder / "drawing.png", 100, 100, pixels));
    return folder / "drawing.png";
  };
  for (const uint8_t level : {0, 60, 200, 255}) {
    EXPECT_GT(MakeSound(draw(level)).Frames(), 0) << int(level) << error;
    EXPECT_EQ(engine.Source().rgba[0], level < 128 ? 255 : 0);
  }
}

TEST_F(ImageToSample, KeepsFramesByWhatChangesThem) {
  const std::string path = DrawBar(0.3, 0.5);
  const auto frame = RenderImageOscillatorFrame(path, settings);
  ASSERT_TRUE(frame);
  EXPECT_EQ(frame->width, 640);
  settings.lowNote = 30, settings.columns = 96;
  EXPECT_EQ(RenderImageOscillatorFrame(path, settings), frame);
  for (int i = 0; i < 64; ++i) {
    settings.hueShift = float(i + 1);
    EXPECT_NE(RenderImageOscillatorFrame(path, settings), frame);
  }
  settings.hueShift = 0;
  EXPECT_NE(RenderImageOscillatorFrame(path, settings), frame);  // the oldest has gone
  EXPECT_EQ(RenderImageOscillatorFrame(folder / "none.png", settings), nullptr);
}

TEST(SpectrumAxis, KnowsItsEndsAndNames) {
  EXPECT_EQ(HighestPictureNote(44'100), 135);
  EXPECT_EQ(HighestPictureNote(8000), 106);
  EXPECT_EQ(MidiNoteName(0), "C-1");
  EXPECT_EQ(MidiNoteName(60), "C4");
  EXPECT_FLOAT_EQ(ClampImageZoom(NAN, 0, 1), 1);
  EXPECT_FLOAT_EQ(ClampImageZoom(0.01f, 0.25f, 0.5f), 0.25f);
  EXPECT_FLOAT_EQ(ClampCropOffset(5, 0.25f, 0.75f, 1), 0.25f);
  EXPECT_FLOAT_EQ(ClampCropOffset(-5, 0.25f, 0.75f, 1), -0.25f);
}

}  // namespace
}  // namespace zarvine
