/*
 * Records short films with a SampledVideo and examines the files that remain. Start names the
 * source, the rate of the sound and the target; sound goes through the Capture's output, and after
 * Stop, or once the recorder is gone, the film is finished in the background. Each test therefore
 * waits for BackgroundWork before it looks at the result.
 */
#include "media/SampledVideo.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "framework/media/AudioDecoder.h"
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
  // The name is taken, so the film must go to film_1.mp4.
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
  // The exchange settles who came first: true means the film was still being made and must vanish,
  // false that it was complete and stays.
  const bool isThrownAway = capture.makesFilm->exchange(false);
  while (iplug::BackgroundWork::IsUnderWay()) std::this_thread::yield();
  EXPECT_EQ(iplug::IsFile(folder / "film.mp4"), !isThrownAway);
}

TEST(SampledVideo, LoudSoundIsTurnedDownAsAWhole) {
  const ScratchFolder folder;
  MakeMediaFile(folder / "source.mp4", "-f lavfi -i testsrc=s=160x90:r=25:d=1");
  Capture capture;
  SampledVideo recorder(capture);
  recorder.Start({0, folder / "source.mp4"}, 48000, folder / "film.mp4");
  std::vector<double> sine(24000);
  for (size_t i = 0; i < sine.size(); ++i) sine[i] = 4 * std::sin(0.05 * double(i));
  ASSERT_TRUE(capture.output.PushBlock(sine.data(), sine.data(), int(sine.size()), 0, 0, false));
  recorder.Stop();
  while (iplug::BackgroundWork::IsUnderWay()) std::this_thread::yield();
  iplug::AudioDecoder film(folder / "film.mp4");
  std::vector<float> samples, piece;
  while (film.Read(piece)) samples.insert(samples.end(), piece.begin(), piece.end());
  // Cut off at 1, a sine of height 4 would lie above 0.9 for about 86 % of the time; scaled down
  // to 1 it does so for about 29 %. The limit of 0.35 lies between.
  const auto highest = std::count_if(samples.begin(), samples.end(),
                                     [](float sample) { return std::abs(sample) > 0.9f; });
  EXPECT_GT(highest, 0);
  EXPECT_LT(double(highest) / double(samples.size()), 0.35) << "a sine stays one";
}

}  // namespace
}  // namespace zarvine
