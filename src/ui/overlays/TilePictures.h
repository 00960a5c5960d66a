#pragma once

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "framework/core/BackgroundWork.h"
#include "media/ImageSampleSettings.h"
#include "media/ReaderThread.h"
#include "media/TileWorkerPool.h"
#include "media/VideoMedia.h"

namespace zarvine {

// Reads the pictures of several videos at once, each at a place of its own, on threads of its own.
// The newest wish for a tile counts. All calls from one thread.
class TilePictures {
 public:
  struct Wish {
    std::string path = {};      // "": nothing
    double start = 0, end = 1;  // the part of the video that is used, 0..1
    double position = 0;        // in that part
    int longestSide = 320;      // pixels
    // How a picture that became a sound is shown.
    std::optional<ImageSampleSettings> image = {};
    bool operator==(const Wish&) const = default;
  };
  struct Picture {
    std::shared_ptr<const ZarvineVideoMedia::Frame> frame;
    std::string error;
    int version = 0;  // another one after each change
  };

  explicit TilePictures(int tiles);
  ~TilePictures();
  TilePictures(const TilePictures&) = delete;
  TilePictures& operator=(const TilePictures&) = delete;

  void Ask(int tile, const Wish& wish);
  Picture Get(int tile);

 private:
  // What a tile's thread keeps from picture to picture.
  struct Tile {
    Wish served;
    std::unique_ptr<ZarvineVideoMedia::Reader> reader;
    double time = -1;                      // that was asked for last, in seconds
    ZarvineVideoMedia::SharedFrame frame;  // that was published last
  };
  void Run();
  void Serve(int index, Tile& tile, const Wish& wish);
  void Publish(int index, const Wish& wish, Picture picture);

  std::mutex mMutex;  // of what follows, up to the pool
  std::condition_variable mWake;
  std::atomic<bool> mEnds{false};  // also read without it
  bool mIsAsked = false;
  std::vector<Wish> mWishes;
  std::vector<Picture> mPictures;
  std::unique_ptr<iplug::BackgroundWork> mWork;  // until all wishes are served

  // For pictures that became a sound, which may take for ever. Of the thread that asks.
  std::vector<ReaderThread<ZarvineVideoMedia::SharedFrame>> mImages;

  TileWorkerPool<Tile> mTiles;
  std::thread mThread;  // from the first wish on
};

}  // namespace zarvine
