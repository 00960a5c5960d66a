#include "ui/overlays/TilePictures.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "imagesample/ImageFrameCache.h"
#include "imagesample/ImageToSampleEngine.h"

namespace zarvine {

namespace {
constexpr int kThreads = 2;           // the others are for the sound and the window
constexpr double kMostPictures = 30;  // a second, of films that have more
}  // namespace

TilePictures::TilePictures(int tiles)
    : mWishes(size_t(tiles)),
      mPictures(size_t(tiles)),
      mImages(size_t(tiles)),
      mTiles(tiles, kThreads) {}

TilePictures::~TilePictures() {
  {
    const std::lock_guard lock(mMutex);
    mEnds = true;
  }
  mWake.notify_one();
  if (mThread.joinable()) mThread.join();
}

void TilePictures::Ask(int tile, const Wish& wish) {
  {
    const std::lock_guard lock(mMutex);
    Wish& known = mWishes[size_t(tile)];
    if (known == wish) return;
    if (known.path != wish.path) {
      mPictures[size_t(tile)] = {nullptr, "", mPictures[size_t(tile)].version + 1};
    }
    known = wish;
    mIsAsked = true;
    if (!mWork) mWork = std::make_unique<iplug::BackgroundWork>();
  }
  mWake.notify_one();
  if (!mThread.joinable()) mThread = std::thread([this] { Run(); });
  auto& image = mImages[size_t(tile)];
  if (!wish.image) return image.Forget();
  image.Ask(
      [path = wish.path, settings = *wish.image](const std::atomic<bool>& stop) {
        return RenderImageOscillatorFrame(path, settings, &stop);
      },
      PatienceWithPicture(wish.path));
}

auto TilePictures::Get(int tile) -> Picture {
  const std::lock_guard lock(mMutex);
  Picture& picture = mPictures[size_t(tile)];
  if (auto frame = mImages[size_t(tile)].TakeResult()) {
    const char* error = *frame ? "" : "The system could not decode this image.";
    picture = {std::move(*frame), error, picture.version + 1};
  }
  return picture;
}

void TilePictures::Run() {
  std::unique_lock lock(mMutex);
  while (true) {
    mWake.wait(lock, [this] { return mEnds || mIsAsked; });
    if (mEnds) return;
    mIsAsked = false;
    const std::vector<Wish> wishes = mWishes;
    lock.unlock();
    mTiles.Run([&](int index, Tile& tile) { Serve(index, tile, wishes[size_t(index)]); });
    lock.lock();
    if (!mIsAsked) mWork.reset();
  }
}

void TilePictures::Serve(int index, Tile& tile, const Wish& wish) {
  if (tile.served == wish) return;
  const bool isOther = tile.served.path != wish.path || tile.served.longestSide != wish.longestSide;
  tile.served = wish;
  if (wish.image) return tile.reader.reset();  // see Ask
  std::string error;
  if (isOther) {
    tile.time = -1;
    tile.frame.reset();
    tile.reader.reset();
    if (wish.path.empty()) return;
    tile.reader = ZarvineVideoMedia::CreateReader(wish.path, error, wish.longestSide, false);
    if (!tile.reader) {
      if (error.empty()) error = "Could not open the video source.";
      return Publish(index, wish, {nullptr, error});
    }
  }
  if (!tile.reader) return;
  const ZarvineVideoMedia::VideoInfo& info = tile.reader->Info();
  const double place = wish.start + std::max(wish.end - wish.start, 0.0) * wish.position;
  double time = MapClipTime(info, place);
  if (info.frameRate > kMostPictures) time = std::floor(time * kMostPictures) / kMostPictures;
  if (time == std::exchange(tile.time, time)) return;
  ZarvineVideoMedia::SharedFrame frame;
  if (tile.reader->ReadFrame(time, frame, error, [this] { return mEnds.load(); })) {
    if (frame != std::exchange(tile.frame, frame)) Publish(index, wish, {std::move(frame), ""});
  } else if (!error.empty()) {
    Publish(index, wish, {nullptr, error});
  }
}

void TilePictures::Publish(int index, const Wish& wish, Picture picture) {
  const std::lock_guard lock(mMutex);
  if (mWishes[size_t(index)].path != wish.path) return;  // nobody waits for it any more
  picture.version = mPictures[size_t(index)].version + 1;
  mPictures[size_t(index)] = std::move(picture);
}

}  // namespace zarvine
