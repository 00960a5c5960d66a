#include "media/VideoSynthRender.h"

#include <gtest/gtest.h>

#include <cmath>

#include "support/MediaFiles.h"
#include "support/ScratchFolder.h"

using namespace zarvine;
using ZarvineVideoMedia::Frame;

namespace {

int Level(const Frame& frame, int x, int y, int channel = 1) {
  return frame.pixels[size_t(y * frame.width + x) * 4 + size_t(channel)];
}

TEST(TileGrid, TheLastRowFillsThePicture) {
  EXPECT_EQ(ComputeTileRect(0, 3, 1280, 720), (TileRect{0, 0, 640, 360}));
  EXPECT_EQ(ComputeTileRect(1, 3, 1280, 720), (TileRect{640, 0, 1280, 360}));
  EXPECT_EQ(ComputeTileRect(2, 3, 1280, 720), (TileRect{0, 360, 1280, 720}));
  EXPECT_EQ(ComputeTileRect(4, 5, 720, 1280), (TileRect{0, 853, 720, 1280}));
  EXPECT_EQ(ComputeTileRect(4, 5, 1280, 720), (TileRect{640, 360, 1280, 720}));
  EXPECT_EQ(ComputeTileRect(3, 3, 1280, 720), TileRect{});
}

class WaveCurve : public testing::Test {
 protected:
  // A sine whose cycle lasts `cycle` frames; it began `age` frames before the end.
  void Write(int frames, double cycle, float zoom, double age = -1) {
    std::vector<float> wave(static_cast<size_t>(frames));
    for (int i = 0; i < frames; ++i) {
      wave[size_t(i)] = float(std::sin((i - frames + age) / cycle * 2 * M_PI) * 0.9);
    }
    ring->Write(wave.data(), nullptr, frames, zoom, age, age < 0 ? -1 : age + cycle);
    ReadSnapshot(*ring, *curve);
  }
  const std::unique_ptr<LiveWaveformRing> ring = std::make_unique<LiveWaveformRing>();
  const std::unique_ptr<WaveformSnapshot> curve = std::make_unique<WaveformSnapshot>();
};

TEST_F(WaveCurve, StandsStillWhereACycleBegins) {
  for (const double cycle : {20.0, 50.0, 300.0}) {
    SCOPED_TRACE(cycle);
    Write(8000, cycle, 1.5f, 40);
    EXPECT_TRUE(curve->anchored);
    for (int i = 0; i < WaveformSnapshot::kPoints; i += 7) {
      const double at = (i - 2047) / 1.5 / cycle;
      EXPECT_NEAR(curve->points[size_t(i)].max, 0.9 * std::sin(at * 2 * M_PI), 0.01) << i;
    }
  }
}

TEST_F(WaveCurve, BarsKeepThePeaksOfManyFrames) {
  Write(60000, 10, 0.05f);
  EXPECT_LT(curve->points[1000].min, -0.8f);
  EXPECT_GT(curve->points[1000].max, 0.8f);
  EXPECT_FALSE(curve->anchored);
  ring->Write(nullptr, nullptr, 100, 1, -1, -1);
  ReadSnapshot(*ring, *curve, 60050);
  EXPECT_EQ(curve->points[1900].max, 0) << "before the first frame that shows";
  EXPECT_EQ(curve->sampleCount, 60100);
}

class VideoSynth : public testing::Test {
 protected:
  const std::atomic<bool> cancel{false};
  VideoSynthRender render{400, 400, cancel};
  bool Compose() {
    render.Begin(sources, std::move(picture));
    return render.Finish(picture, error);
  }
  PictureSources sources;
  Frame picture;
  std::string error;
  ScratchFolder folder;
};

TEST_F(VideoSynth, ShowsWavesOfWhatIsOn) {
  sources.oscillators[5].active = true;
  sources.tracks.set(3);
  const std::vector<double> high(3000, 0.5);
  render.waveforms.WriteOscillator(5, high.data(), high.data(), 3000, 1, -1, -1);
  render.PadSilence(3000);
  EXPECT_EQ(render.waveforms.oscillators[0].FramesWritten(), 3000u);
  EXPECT_EQ(render.waveforms.oscillators[5].FramesWritten(), 3000u);
  ASSERT_TRUE(Compose()) << error;
  EXPECT_NEAR(Level(picture, 100, 110), 220, 2) << "the oscillator at half height";
  EXPECT_NEAR(Level(picture, 300, 200), 185, 2) << "the silent track in the middle";
  EXPECT_EQ(Level(picture, 100, 300), 10);
  EXPECT_EQ(Level(picture, 5, 5, 3), 255);
}

TEST_F(VideoSynth, ShowsVideosWhereTheirSampleIs) {
  // Blue at the sides; in the middle it becomes brighter each second.
  const std::string path = folder / "film.mp4";
  MakeMediaFile(path,
                "-f lavfi -i color=blue:s=320x180:r=10:d=4 -vf "
                "\"geq=lum='if(between(X,80,240),40+floor(T)*50,40)':cb=128:cr=128\"");
  OscillatorTileInfo& info = sources.oscillators[2];
  info = {true, path, 0.25, 1, 0};
  for (const auto& [position, second] : {std::pair{0.0, 1}, {0.5, 2}, {0.9, 3}, {0.1, 1}}) {
    info.position = position;
    ASSERT_TRUE(Compose()) << error;
    const int expected = int((40 + second * 50 - 16) * 255 / 219.0);
    EXPECT_NEAR(Level(picture, 200, 200), expected, 4) << position;
    EXPECT_NEAR(Level(picture, 60, 5), expected, 4) << "the tile is covered";
  }
  sources.oscillators[4] = {true, folder / "missing.mp4", 0, 1, 0};
  EXPECT_FALSE(Compose());
  EXPECT_EQ(error, "OSC 5: There is no such file.");
}

}  // namespace
