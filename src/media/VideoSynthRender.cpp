/*
 * Paints the pictures of a render on several threads, tile by tile. Begin lays out the tiles,
 * copies the waves they need and puts the picture at the end of a ring; Draw and Finish both take
 * tiles from it through DrawNext, and Finish hands over the oldest picture once it is whole. The
 * mutex guards the ring and the bit masks, and a bit in mDrawn reserves a tile's reader for one
 * thread. Begin reads mCount without the lock, so Begin and Finish belong on the same thread.
 */
#include "media/VideoSynthRender.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <system_error>
#include <utility>

#include "media/TileWorkerPool.h"

namespace zarvine {

using ZarvineVideoMedia::Frame;

namespace {

constexpr uint8_t kBackground[4] = {7, 10, 18, 255};
constexpr LiveColour kCentreLine{35, 52, 65};
constexpr LiveColour kOscillatorWave{65, 220, 200}, kTrackWave{100, 185, 245};
constexpr float kHalfWidth = 0.75f;
constexpr float kWaveHeight = 0.45f;  // of the tile's, above and below the middle
constexpr int kLargestFrame = 1280;   // on the longer side; videos are read no larger

void Fill(Frame& picture, const TileRect& rect) {
  uint32_t pixel;
  std::memcpy(&pixel, kBackground, 4);
  auto* pixels = reinterpret_cast<uint32_t*>(picture.pixels.data());
  for (int y = rect.top; y < rect.bottom; ++y) {
    std::fill_n(pixels + size_t(y) * size_t(picture.width) + rect.left, rect.Width(), pixel);
  }
}

}  // namespace

VideoSynthRender::VideoSynthRender(int width, int height, const std::atomic<bool>& cancel)
    : mWidth(width), mHeight(height), mCancel(cancel) {
  try {
    // mThreads is the last member, so all that Draw touches is built by the time the first thread
    // starts.
    for (int i = 0; i < UsualTileThreads(); ++i) mThreads.emplace_back([this] { Draw(); });
  } catch (const std::system_error&) {  // the others, or else Finish, do its work
  }
}

VideoSynthRender::~VideoSynthRender() {
  {
    const std::lock_guard lock(mMutex);
    mEnds = true;
  }
  mChanged.notify_all();
  for (std::thread& thread : mThreads) thread.join();
}

void VideoSynthRender::PadSilence(int frames) {
  const auto pad = [&](auto& rings, std::atomic<uint32_t>& written) {
    // Reads the marks and clears them for the next block. With a mask of 0b101, rings 0 and 2 are
    // left alone and ring 1 gets `frames` of silence.
    const uint32_t mask = written.exchange(0);
    for (size_t i = 0; i < rings.size(); ++i) {
      if (!(mask >> i & 1)) rings[i].Write(nullptr, nullptr, frames, 1, -1, -1);
    }
  };
  pad(waveforms.oscillators, waveforms.writtenOscillators);
  pad(waveforms.tracks, waveforms.writtenTracks);
}

void VideoSynthRender::Begin(const PictureSources& sources, Frame memory) {
  // The place after the newest one. With 8 under way it would be that of the oldest, so the caller
  // has to look at UnderWay first.
  Picture& picture = Get(mCount);  // nobody else knows of it yet
  picture.frame = std::move(memory);
  picture.frame.width = mWidth;
  picture.frame.height = mHeight;
  picture.frame.pixels.resize(size_t(mWidth) * size_t(mHeight) * 4);
  const auto isActive = [&](int i) {
    return i < kOscillators ? sources.oscillators[size_t(i)].active
                            : sources.tracks[size_t(i - kOscillators)];
  };
  int count = 0, place = 0;
  for (int i = 0; i < kTiles; ++i) count += isActive(i);
  if (count == 0) Fill(picture.frame, {0, 0, mWidth, mHeight});  // else the tiles cover all of it
  for (int i = 0; i < kTiles; ++i) {
    View& view = picture.views[size_t(i)];
    view.rect = isActive(i) ? ComputeTileRect(place++, count, mWidth, mHeight) : TileRect{};
    const bool isOscillator = i < kOscillators;
    if (isOscillator) view.info = sources.oscillators[size_t(i)];
    if (!isActive(i) || !view.info.videoPath.empty()) continue;
    // Copied here because the engine goes on writing the rings while the threads draw. Tracks
    // never get a video path, so an active one always comes this far.
    ReadSnapshot(isOscillator ? waveforms.oscillators[size_t(i)]
                              : waveforms.tracks[size_t(i - kOscillators)],
                 view.wave);
  }
  // Tiles without room count too: DrawTile is what drops a reader they no longer need.
  picture.waiting = (1u << kTiles) - 1;
  picture.unfinished = kTiles;
  {
    const std::lock_guard lock(mMutex);
    ++mCount;
  }
  mChanged.notify_all();
}

bool VideoSynthRender::Finish(Frame& picture, std::string& error) {
  std::unique_lock lock(mMutex);
  Picture& oldest = Get(0);
  while (oldest.unfinished > 0) {
    // The caller draws along, so this comes to an end even if no thread could be started.
    if (!DrawNext(lock)) mChanged.wait(lock);
  }
  mFirst = (mFirst + 1) % kMostPictures;
  --mCount;
  lock.unlock();
  if (oldest.thrown) std::rethrow_exception(std::exchange(oldest.thrown, nullptr));
  std::swap(picture, oldest.frame);
  for (View& view : oldest.views) {
    if (view.error.empty()) continue;
    error = std::exchange(view.error, "");
    return false;
  }
  return !mCancel;
}

void VideoSynthRender::Draw() {
  std::unique_lock lock(mMutex);
  while (!mEnds) {
    if (!DrawNext(lock)) mChanged.wait(lock);
  }
}

// Each tile goes through the pictures in order, whoever draws it. False: there is nothing to do.
bool VideoSynthRender::DrawNext(std::unique_lock<std::mutex>& lock) {
  uint32_t taken = mDrawn;
  for (size_t i = 0; i < mCount; ++i) {
    Picture& picture = Get(i);
    // What waits in an earlier picture is closed to the later ones, and so is what is being drawn.
    // With mDrawn at 0b101, nothing waiting in the first picture and 0b111 in the second, free is
    // 0b010 and tile 1 is next. A tile's reader thus serves one thread at a time and meets the
    // pictures in their order.
    const uint32_t free = picture.waiting & ~taken;
    taken |= picture.waiting;
    if (free == 0) continue;
    const int index = std::countr_zero(free);
    const uint32_t tile = 1u << index;
    picture.waiting &= ~tile;
    mDrawn |= tile;
    // Others can take tiles meanwhile. The picture stays in its place, as Finish waits until
    // `unfinished` is 0.
    lock.unlock();
    std::exception_ptr thrown;
    try {
      if (!mCancel) DrawTile(index, picture.views[size_t(index)], picture.frame);
    } catch (...) {
      // Kept for Finish to throw on its caller's thread; an exception that left Draw would end the
      // program.
      thrown = std::current_exception();
    }
    lock.lock();
    if (thrown) picture.thrown = thrown;
    mDrawn &= ~tile;
    --picture.unfinished;
    mChanged.notify_all();
    return true;
  }
  return false;
}

void VideoSynthRender::DrawTile(int index, View& view, Frame& picture) {
  Tile& tile = mTiles[size_t(index)];
  if (view.rect.Width() < 1 || view.info.videoPath.empty()) tile = {};
  if (view.rect.Width() < 1) return;
  if (view.info.videoPath.empty()) {
    Fill(picture, view.rect);
    return DrawWaveform(picture, view.rect, view.wave,
                        index < kOscillators ? kOscillatorWave : kTrackWave);
  }
  std::string error;
  if (ShowVideo(tile, view, error)) return BlitCover(picture, view.rect, *tile.frame);
  view.error = "OSC " + std::to_string(index + 1) + ": " + error;
}

// Leaves the frame of the moment in the tile.
bool VideoSynthRender::ShowVideo(Tile& tile, const View& view, std::string& error) {
  const OscillatorTileInfo& info = view.info;
  // A tile of 400 by 300 asks for 800 pixels, one of 960 by 540 for 1280 and not 1920. When this
  // number changes, the film is opened again.
  const int wanted = std::min(kLargestFrame, 2 * std::max(view.rect.Width(), view.rect.Height()));
  if (!tile.reader || tile.path != info.videoPath || tile.maxDimension != wanted) {
    tile.path = info.videoPath;
    tile.maxDimension = wanted;
    // MapClipTime gives nothing below 0, so this matches no time, and a frame of the old film
    // isn't taken for one of the new.
    tile.time = -1;
    tile.reader = ZarvineVideoMedia::CreateReader(info.videoPath, error, wanted, false);
    if (!tile.reader) {
      if (error.empty()) error = "Could not open video.";
      return false;
    }
  }
  const double part = std::max(info.trimEnd - info.trimStart, 0.0);
  const double time =
      MapClipTime(tile.reader->Info(), info.trimStart + std::clamp(info.position, 0.0, 1.0) * part);
  if (time == tile.time && tile.frame) return true;
  if (!tile.reader->ReadFrame(time, tile.frame, error, [this] { return mCancel.load(); })) {
    if (error.empty()) error = "Could not decode video.";
    return false;
  }
  tile.time = time;
  return true;
}

void DrawWaveform(Frame& picture, const TileRect& rect, const WaveformSnapshot& wave,
                  LiveColour colour) {
  const float width = float(rect.Width()), height = float(rect.Height());
  if (width < 2 || height < 2) return;
  const float middle = float(rect.top) + height / 2;
  DrawLine(picture, rect, {float(rect.left), middle, float(rect.right - 1), middle}, kHalfWidth,
           kCentreLine);
  const auto yOf = [&](float value) {
    // A value of 1 comes to 0.05 of the height and -1 to 0.95: in a tile 200 high, 10 and 190
    // below its top.
    return float(rect.top) + (0.5f - std::clamp(value, -1.0f, 1.0f) * kWaveHeight) * height;
  };
  float lastX = float(rect.left), lastY = yOf(wave.points[0].max);
  const auto lineTo = [&](float x, float y) {
    DrawLine(picture, rect, {lastX, lastY, x, y}, kHalfWidth, colour);
    lastX = x;
    lastY = y;
  };
  for (int i = 0; i < WaveformSnapshot::kPoints; ++i) {
    const float x = float(rect.left) + float(i) * width / (WaveformSnapshot::kPoints - 1);
    const WaveformSnapshot::Point& point = wave.points[size_t(i)];
    const float top = yOf(point.max), bottom = yOf(point.min);
    // Odd bars run from top to bottom and even ones from bottom to top, so the line that links two
    // bars joins ends on the same side. Less than half a pixel needs no bar.
    if (std::abs(top - bottom) < 0.5f) {
      if (i > 0) lineTo(x, top);
    } else if (i % 2 == 1) {  // bars go up and down in turn
      lineTo(x, top);
      lineTo(x, bottom);
    } else {
      if (i > 0) lineTo(x, bottom);
      lastY = bottom;
      lineTo(x, top);
    }
  }
}

}  // namespace zarvine
