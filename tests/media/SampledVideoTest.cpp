#include "media/SampledVideo.h"

#include <gtest/gtest.h>

#include "framework/os/Files.h"
#include "media/VideoMedia.h"
#include "plugin/Capture.h"
#include "support/MediaFiles.h"
#include "support/UserFolder.h"

namespace zarvine {
namespace {

TEST(SampledVideo, FinishesAFilmWhoseInstrumentHasGone) {
  const ScratchFolder folder;
  MakeMediaFile(folder / "source.mp4", "-f lavfi -i testsrc=s=160x90:r=25:d=1");
  WriteFile(folder / "film.mp4", "another one");
  {
    Capture capture;
    SampledVideo recorder(capture);
    recorder.Start({0, folder / "source.mp4"}, 48000, folder / "film.mp4");
  }
  while (iplug::BackgroundWork::IsUnderWay()) std::this_thread::yield();
  std::string error;
  EXPECT_TRUE(ZarvineVideoMedia::CreateReader(folder / "film_1.mp4", error, 0, false)) << error;
  EXPECT_EQ(ReadFile(folder / "film.mp4"), "another one");
}

// Its last steps take a while, and nothing asks during them.
TEST(SampledVideo, AFilmThatIsThrownAwayInTheEndIsGone) {
  const ScratchFolder folder;
  MakeMediaFile(folder / "source.mp4", "-f lavfi -i testsrc=s=160x90:r=25:d=1");
  Capture capture;
  SampledVideo recorder(capture);
  recorder.Start({0, folder / "source.mp4"}, 48000, folder / "film.mp4");
  recorder.Stop();
  while (recorder.Progress() < 0.9f && iplug::BackgroundWork::IsUnderWay()) {
    std::this_thread::yield();  // until its only picture is written
  }
  const bool isThrownAway = capture.makesFilm->exchange(false);
  while (iplug::BackgroundWork::IsUnderWay()) std::this_thread::yield();
  EXPECT_EQ(iplug::IsFile(folder / "film.mp4"), !isThrownAway);
}

}  // namespace
}  // namespace zarvine
