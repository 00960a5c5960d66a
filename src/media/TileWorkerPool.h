#pragma once

#include <algorithm>
#include <exception>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include "framework/graphics/PaintThreads.h"

namespace zarvine {

// For tiles. One processor is left to the audio device and the window.
inline int UsualTileThreads() {
  return std::clamp(int(std::thread::hardware_concurrency()) - 1, 1, 4);
}

// Draws the tiles of a picture side by side, on a few threads that start with the first picture.
// Each tile keeps a `Tile` from picture to picture, such as its open video.
template <typename Tile>
class TileWorkerPool {
 public:
  explicit TileWorkerPool(int tiles, int threads = UsualTileThreads())
      : mTiles(size_t(tiles)), mThreadCount(threads) {}

  // job(index, Tile&) for each tile. What one of them throws is thrown here when all are done.
  template <typename Job>
  void Run(Job&& job) {
    if (!mThreads) mThreads.emplace(mThreadCount);
    std::exception_ptr thrown;
    mThreads->Run(int(mTiles.size()), [&](int index) {
      try {
        job(index, mTiles[size_t(index)]);
      } catch (...) {
        const std::lock_guard lock(mMutex);
        if (!thrown) thrown = std::current_exception();
      }
    });
    if (thrown) std::rethrow_exception(thrown);
  }

  Tile& operator[](int index) { return mTiles[size_t(index)]; }  // while nothing runs

 private:
  std::vector<Tile> mTiles;
  const int mThreadCount;
  std::optional<iplug::igraphics::PaintThreads> mThreads;
  std::mutex mMutex;  // of what was thrown
};

}  // namespace zarvine
