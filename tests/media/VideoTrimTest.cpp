#include "media/VideoTrim.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "framework/core/Clock.h"
#include "support/MediaFiles.h"
#include "support/ScratchFolder.h"

namespace zarvine {
namespace {

using namespace ZarvineVideoMedia;

struct VideoTrimTest : testing::Test {
  ScratchFolder folder;
  std::atomic<float> progress{0};
  std::string error;
  VideoTrim trim{.start = 0.25, .end = 0.75, .sound = std::vector<float>(88'200 * 2)};
  FilmWatch watch{progress, [] { return false; }};

  std::string MakeFilm() {
    MakeMediaFile(
        folder / "a.mp4",
        "-f lavfi -i testsrc=s=64x36:r=30000/1001:d=4 -f lavfi -i sine=300:d=4 -shortest");
    return folder / "a.mp4";
  }
};

TEST_F(VideoTrimTest, TheNewFilmIsAsLongAsItsSound) {
  ASSERT_TRUE(TrimVideoRange(MakeFilm(), folder / "b.mp4", trim, watch, error)) << error;
  EXPECT_EQ(progress, 1);
  const auto film = CreateReader(folder / "b.mp4", error, 0, false);
  ASSERT_TRUE(film) << error;
  EXPECT_EQ(film->Info().frameRate, 30);
  EXPECT_NEAR(film->Info().videoLength, 2, 0.001);  // 60 pictures
  EXPECT_NEAR(film->Info().audioLength, 2, 0.03);
}

TEST_F(VideoTrimTest, CancelledAtAnyPointItLeavesNothing) {
  const std::string film = MakeFilm();
  for (int patience = 0; patience < 80; patience += 13) {
    int asked = 0;
    watch.cancel = [&] { return asked++ >= patience; };
    EXPECT_FALSE(TrimVideoRange(film, folder / "b.mp4", trim, watch, error));
    EXPECT_EQ(error, "Video trimming was cancelled.");
    EXPECT_FALSE(std::filesystem::exists(folder / "b.mp4"));
    EXPECT_EQ(progress, 0);
  }
  trim.end = trim.start;
  EXPECT_FALSE(TrimVideoRange(film, folder / "b.mp4", trim, watch, error));
  EXPECT_EQ(error, "The selected video range is empty.");
}

// Seconds pass while it is asked.
struct StuckWriter : Writer {
  StuckWriter() {
    static const iplug::ClockSource source{
        [](void* context) { return *static_cast<int64_t*>(context); },
        [](void*) { return int64_t(0); }, &now};
    iplug::SetClockSource(&source);
  }
  ~StuckWriter() override { iplug::SetClockSource(nullptr); }
  AppendResult AppendVideoFrame(Frame&, int64_t, std::string&) override {
    now += 1'000'000'000;
    ++asked;
    return AppendResult::Busy;
  }
  AppendResult AppendAudio(const float*, int, int64_t, std::string&) override {
    return AppendResult::Busy;
  }
  bool EndVideoStream(std::string&) override { return true; }
  bool EndAudioStream(std::string&) override { return true; }
  bool Finalize(std::string&) override { return true; }
  void Abort() override {}

  static inline int64_t now = 0;
  int asked = 0;
};

TEST_F(VideoTrimTest, AWriterThatStaysBusyEndsItAfterHalfAMinute) {
  const auto film = CreateReader(MakeFilm(), error, 0, false);
  ASSERT_TRUE(film);
  StuckWriter writer;
  EXPECT_FALSE(CopyVideoRange(*film, writer, 30, trim, watch, error));
  EXPECT_EQ(error, "The video trimmer made no progress for 30 seconds.");
  EXPECT_NEAR(writer.asked, 30, 1);
}

}  // namespace
}  // namespace zarvine
