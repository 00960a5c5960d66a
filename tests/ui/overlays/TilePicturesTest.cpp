/*
 * Tests the reader that supplies tiles with pictures from videos and image files. Ask replaces the
 * request for a tile, the work goes on in the background, and Get returns the latest picture,
 * whose version changes when a new one arrives. The tests check that the picture fits the
 * requested time, that many requests do not start many threads, and that an endless file blocks
 * neither later requests nor destruction.
 */
#include "ui/overlays/TilePictures.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <iterator>
#include <thread>

#include "support/MediaFiles.h"
#include "support/ScratchFolder.h"

namespace zarvine {
namespace {

// A capture of a screen: ten pictures at its start, ten at its end, and none between.
TEST(TilePictures, ShowWhatBelongsToTheTimeWhateverTheRate) {
  const ScratchFolder folder;
  const std::string path = folder / "capture.mp4";
  // Of 300 pictures at 30 a second, numbers 0 to 9 and 290 to 299 stay, so they lie at 0 to 0.3 s
  // and 9.67 to 9.97 s. Odd ones come 700/90000 s late, which makes the steps uneven. Counting by
  // an average rate would therefore miss.
  MakeMediaFile(path,
                "-f lavfi -i testsrc=s=64x48:r=30:d=10 -vf \"select='lt(n,10)+gte(n,290)',"
                "settb=1/90000,setpts='PTS+mod(N,2)*700'\" -fps_mode passthrough "
                "-enc_time_base 1:90000 -video_track_timescale 90000");
  TilePictures pictures(1);
  for (const double time : {9.7, 9.75, 9.85, 9.95, 0.05, 0.15}) {
    // Read before Ask, so that the loop can tell the new picture from the last one.
    const int version = pictures.Get(0).version;
    // The position is a part of the whole length: 9.7 s of 10 is 0.97.
    pictures.Ask(0, {.path = path, .position = time / 10});
    for (int i = 0; i < 5000; ++i) {
      const TilePictures::Picture shown = pictures.Get(0);
      if (shown.version != version && shown.frame) break;
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    ASSERT_TRUE(pictures.Get(0).frame);
    EXPECT_NEAR(pictures.Get(0).frame->time, time, 0.05);
  }
}

int CountThreads() {
  // Linux lists one entry here for each thread of the process.
  const std::filesystem::directory_iterator threads("/proc/self/task");
  return int(std::distance(begin(threads), end(threads)));
}

// Whoever listens to one sample after another would fill the memory with large photos.
TEST(TilePictures, AreReadOneAfterTheOther) {
  const ScratchFolder folder;
  MakeEndlessDrawing(folder / "endless.svg");
  TilePictures pictures(1);
  pictures.Ask(0, {.path = folder / "endless.svg", .image = ImageSampleSettings()});
  const int before = CountThreads();
  for (int i = 1; i <= 20; ++i) {
    // Another depth each time, so that no request equals the one before; a thread for each would
    // add up to 20.
    pictures.Ask(0,
                 {.path = folder / "endless.svg", .image = ImageSampleSettings{.depth = float(i)}});
  }
  EXPECT_LE(CountThreads(), before + 5);
}

TEST(TilePictures, NobodyWaitsForAPictureThatTakesForEver) {
  const ScratchFolder folder;
  MakeEndlessDrawing(folder / "endless.svg");
  MakeMediaFile(folder / "a.png", "-f lavfi -i testsrc=s=64x48 -frames:v 1");
  TilePictures pictures(1);
  pictures.Ask(0, {.path = folder / "endless.svg", .image = ImageSampleSettings()});
  pictures.Ask(0, {.path = folder / "a.png", .image = ImageSampleSettings()});
  while (!pictures.Get(0).frame) std::this_thread::yield();
  // Left unfinished on purpose: the destructor of pictures must return although this read does not
  // end.
  pictures.Ask(0, {.path = folder / "endless.svg", .image = ImageSampleSettings()});
}

}  // namespace
}  // namespace zarvine
