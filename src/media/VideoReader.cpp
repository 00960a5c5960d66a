/*
 * Delivers the frame that shows at a given time of a film, upright and in the wanted size.
 * ReadFrame limits the time and asks Find, which looks in the cache, then among the pictures that
 * the last search passed, and only then lets MoveTo advance the decoder. Show turns what was found
 * into a frame and caches it; the least recently used frame leaves a cache that is too full.
 * PrefetchRange fills the same cache in advance. Decoder and caches have no lock, so one thread at
 * a time may call a reader, while its frames may be let go on another.
 */
#include "media/VideoReader.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <new>

namespace ZarvineVideoMedia {

namespace {

constexpr size_t kLargeCache = 180, kSmallCache = 12;  // frames
constexpr size_t kMostBytes = 256 << 20;               // of a cache, whatever the frames' size
constexpr double kFarAhead = 0.5;         // seconds from which on searching beats decoding
constexpr double kBeforeEnd = 0.0001;     // seconds; the last moment of a film
constexpr double kTimeStampStep = 0.001;  // seconds; some files don't tell time any finer
constexpr int kDecoderThreads = 4, kPreviewThreads = 2;  // each has a picture of its own
constexpr int kPreviewSide = 640;                        // pixels
constexpr int kLargestSide = 8192;                       // pixels
constexpr size_t kMostPassed = 64;                       // pictures
constexpr size_t kMostBytesPassed = 64 << 20;            // of them

// `stored` has rows of `width` pixels.
void TurnUpright(const std::vector<uint8_t>& stored, int width, int height, int rotation,
                 Frame& frame) {
  constexpr ptrdiff_t kPixel = 4;
  const ptrdiff_t stride = width * kPixel, last = (height - 1) * stride;
  // The frame's pixel (x, y) comes from `origin` + x * column + y * row.
  struct Turn {
    ptrdiff_t origin, column, row;  // bytes
  };
  // At 90 the frame begins at the stored lower left corner, and a step to the right climbs one
  // stored row. With 3 by 2 stored pixels, stride and last are both 12, so frame pixel (1, 0)
  // comes from byte 12 - 12 = 0, the stored upper left one.
  const Turn turn = rotation == 90    ? Turn{last, -stride, kPixel}
                    : rotation == 180 ? Turn{last + stride - kPixel, -kPixel, -stride}
                                      : Turn{stride - kPixel, stride, -kPixel};
  frame.pixels.resize(stored.size());
  uint8_t* to = frame.pixels.data();
  for (int y = 0; y < frame.height; ++y) {
    const uint8_t* from = stored.data() + turn.origin + y * turn.row;
    for (int x = 0; x < frame.width; ++x, from += turn.column, to += kPixel) {
      std::memcpy(to, from, kPixel);
    }
  }
}

}  // namespace

double MapClipTime(const VideoInfo& info, double position) {
  const auto isUsable = [](double start, double length) {
    return std::isfinite(start) && std::isfinite(length) && length > 0;
  };
  const bool hasVideo = isUsable(info.videoStart, info.videoLength);
  double start = 0, length = info.duration;
  if (isUsable(info.audioStart, info.audioLength)) {
    start = info.audioStart;
    length = info.audioLength;
  } else if (hasVideo) {
    start = info.videoStart;
    length = info.videoLength;
  }
  // The sound sets the scale, but the result has to fall where there are pictures. In a film of 10
  // seconds with sound from 0 to 10 and pictures from 0 to 8, position 1 asks for 10 and gets
  // 7.9999.
  const double first = hasVideo ? std::max(info.videoStart, 0.0) : 0;
  double last = std::max(info.duration - kBeforeEnd, first);
  if (hasVideo) {
    last = std::min(last, std::max(first, info.videoStart + info.videoLength - kBeforeEnd));
  }
  const double wanted = std::isfinite(position) ? std::clamp(position, 0.0, 1.0) : 0;
  return std::clamp(start + wanted * length, first, last);
}

std::shared_ptr<Frame> FrameMemory::Make() {
  std::unique_ptr<Frame> frame;
  {
    const std::lock_guard lock(mMutex);
    if (!mSpare.empty()) {
      frame = std::move(mSpare.back());
      mSpare.pop_back();
    }
  }
  if (!frame) frame = std::make_unique<Frame>();
  // The deleter holds the FrameMemory itself, so a frame may outlive the reader and still find its
  // way back. It runs on whichever thread lets go last, hence the lock.
  return {frame.release(), [memory = shared_from_this()](Frame* done) {
            // Declared before the lock, so a frame that finds no room is freed after the lock is
            // released.
            std::unique_ptr<Frame> spare(done);
            const std::lock_guard lock(memory->mMutex);
            if (memory->mSpare.size() < kMostSpare) memory->mSpare.push_back(std::move(spare));
          }};
}

std::unique_ptr<Reader> CreateReader(const std::string& path, std::string& error, int maxDimension,
                                     bool largeCache) {
  try {
    auto reader = std::make_unique<VideoReader>(path, maxDimension, largeCache);
    if (reader->Ok()) return reader;
    error = reader->Error();
  } catch (const std::bad_alloc&) {
    error = iplug::kVideoLacksMemory;
  }
  return nullptr;
}

VideoReader::VideoReader(const std::string& path, int maxDimension, bool largeCache)
    : mDecoder(path, maxDimension > 0 && maxDimension <= kPreviewSide ? kPreviewThreads
                                                                      : kDecoderThreads),
      mCapacity(largeCache ? kLargeCache : kSmallCache) {
  if (!mDecoder.Ok()) {
    mError = mDecoder.Error();
    return;
  }
  ReadInfo(largeCache ? 0 : maxDimension);
  if (!(mInfo.duration > 0)) mError = "The selected video has no usable duration.";
  const size_t bytes = size_t(mInfo.width) * size_t(mInfo.height) * 4;
  // At 1920 by 1080 a frame has 8294400 bytes, so a large cache shrinks from 180 frames to 32; a
  // small one keeps its 12.
  mCapacity = std::clamp<size_t>(kMostBytes / bytes, 1, mCapacity);
  // Most films have one and a half bytes a pixel.
  const iplug::VideoDecoder::Info& file = mDecoder.GetInfo();
  const size_t decoded = size_t(file.width) * size_t(file.height) * 3 / 2;
  // Passed pictures are kept in whichever form is smaller. One of 1920 by 1080 takes 3110400 bytes
  // decoded: at full size it stays so and 21 fit, while reduced to 640 by 360 it is converted to
  // 921600 bytes and the limit of 64 applies.
  mConvertsPassed = bytes < decoded;
  mMostPassed = std::clamp<size_t>(kMostBytesPassed / std::min(bytes, decoded), 1, kMostPassed);
}

void VideoReader::ReadInfo(int maxDimension) {
  const iplug::VideoDecoder::Info& file = mDecoder.GetInfo();
  // Shown with square pixels: wider, or lower where that would make it too large.
  const bool getsWider = file.width * file.pixelAspect <= kLargestSide;
  mInfo.width = getsWider ? int(std::lround(file.width * file.pixelAspect)) : file.width;
  mInfo.height = getsWider ? file.height : int(std::lround(file.height / file.pixelAspect));
  if (file.rotation % 180 != 0) std::swap(mInfo.width, mInfo.height);
  const int longer = std::max(mInfo.width, mInfo.height);
  if (maxDimension > 0 && maxDimension < longer) {
    const double scale = double(maxDimension) / longer;
    mInfo.width = std::max(2, int(std::lround(mInfo.width * scale)));
    mInfo.height = std::max(2, int(std::lround(mInfo.height * scale)));
  }
  mInfo.duration = file.duration;
  if (file.frameRate > 0) mInfo.frameRate = file.frameRate;
  const auto rest = [&](double start) { return std::max(0.0, file.duration - start); };
  mInfo.videoStart = file.pictureStart;
  mInfo.videoLength = rest(file.pictureStart);
  if (!file.hasSound) return;
  mInfo.audioStart = file.soundStart;
  mInfo.audioLength = file.soundLength > 0 ? file.soundLength : rest(file.soundStart);
}

bool VideoReader::ReadFrame(double time, SharedFrame& frame, std::string& error,
                            const std::function<bool()>& isStopped) {
  if (!Ok()) {
    error = mError;
    return false;
  }
  const double last = std::max(mInfo.duration - kBeforeEnd, 0.0);
  const double wanted = std::isfinite(time) ? std::clamp(time, 0.0, last) : 0;
  try {
    frame = Find(wanted, error, isStopped);
  } catch (const std::bad_alloc&) {
    frame = nullptr;
    error = iplug::kVideoLacksMemory;
  }
  return frame != nullptr;
}

SharedFrame VideoReader::Find(double wanted, std::string& error,
                              const std::function<bool()>& isStopped) {
  // Before the first picture that one shows.
  const double time = std::max(wanted, mInfo.videoStart) + kTimeStampStep;
  // upper_bound gives the first frame that begins after the time, so the one before it is the only
  // candidate. Its end has to be checked, as the cache may have gaps.
  auto known = mCache.upper_bound(time);
  if (known != mCache.begin() && time < (--known)->second.end) {
    known->second.lastUse = ++mUses;
    return known->second.frame;
  }
  const auto passed = std::find_if(mPassed.begin(), mPassed.end(), [&](const Passed& picture) {
    return picture.time <= time && time < picture.end;
  });
  if (passed != mPassed.end()) return Show(*passed, error);
  if (!MoveTo(time, isStopped)) {
    // Being stopped is no error: the caller gets null, and `error` is left as it was.
    if (isStopped && isStopped()) return nullptr;
    if (!mLast) {
      error = "The system could not decode the sampled video frame.";
      return nullptr;
    }
    // When the decoder gives nothing, the last picture stands still. It is copied because others
    // may hold the original, and it stays out of the cache, so a later call tries again.
    auto still = std::make_shared<Frame>(*mLast);
    still->time = wanted;
    return still;
  }
  return Show({mDecoder.Time(), mDecoder.End(), mDecoder.Keep(), nullptr}, error);
}

// Goes on to the last picture that has begun by then.
bool VideoReader::MoveTo(double time, const std::function<bool()>& isStopped) {
  const bool isAhead = mDecoder.Time() >= 0 && time >= mDecoder.Time();
  mPassed.clear();
  // With a picture that ends at 2.0, a time of 2.3 is reached by decoding on; 2.6 is searched, and
  // so is anything before the picture.
  if (!isAhead || time > mDecoder.End() + kFarAhead) {
    ++mSeeks;
    if (!mDecoder.Seek(time)) return false;
    mDecoder.Next();
  }
  // The end of a picture is no longer part of it, so one that ends exactly at the time is passed
  // too.
  while (mDecoder.End() <= time) {
    if (isStopped && isStopped()) return false;
    if (!mCache.contains(mDecoder.Time())) Pass();
    if (mDecoder.Next() != iplug::VideoDecoder::Result::kPicture) break;
  }
  return mDecoder.Time() >= 0;
}

// A film that runs backwards needs next what lies before the picture that was searched.
void VideoReader::Pass() {
  if (mPassed.size() >= mMostPassed) mPassed.pop_front();
  Passed picture{mDecoder.Time(), mDecoder.End(), mDecoder.Keep(), nullptr};
  if (mConvertsPassed) {
    picture.frame = Convert(picture);
    picture.decoded.reset();
  }
  mPassed.push_back(std::move(picture));
}

SharedFrame VideoReader::Convert(const Passed& picture) {
  const int rotation = mDecoder.GetInfo().rotation;
  int width = mInfo.width, height = mInfo.height;
  if (rotation % 180 != 0) std::swap(width, height);
  const auto frame = mFrames->Make();
  frame->width = mInfo.width;
  frame->height = mInfo.height;
  frame->time = picture.time;
  std::vector<uint8_t>& pixels = rotation == 0 ? frame->pixels : mStored;
  if (!mDecoder.Convert(picture.decoded, width, height, pixels)) return nullptr;
  if (rotation != 0) TurnUpright(mStored, width, height, rotation, *frame);
  return frame;
}

SharedFrame VideoReader::Show(const Passed& picture, std::string& error) {
  const SharedFrame frame = picture.frame ? picture.frame : Convert(picture);
  if (!frame) {
    error = "The system could not access the decoded video frame.";
    return nullptr;
  }
  mLast = frame;
  mCache[frame->time] = {frame, picture.end, ++mUses};
  if (mCache.size() <= mCapacity) return frame;
  // The new frame has the highest use count and the capacity is at least 1, so it can't be the one
  // that leaves.
  mCache.erase(std::min_element(mCache.begin(), mCache.end(), [](const auto& a, const auto& b) {
    return a.second.lastUse < b.second.lastUse;
  }));
  return frame;
}

void VideoReader::PrefetchRange(double start, double end) {
  if (!Ok()) return;
  const double step = 1 / std::clamp(mInfo.frameRate, 1.0, 60.0);
  const double last = MapClipTime(mInfo, std::max(start, end));
  std::string ignored;
  size_t read = 0;
  // Starts at the earlier position, so that the decoder mostly goes on instead of searching. It
  // stops at a full cache, since more frames would push out others; `read` bounds the steps that
  // only hit frames already there.
  for (double time = MapClipTime(mInfo, std::min(start, end));
       time <= last && read < kLargeCache && mCache.size() < mCapacity; time += step, ++read) {
    Find(time, ignored);
  }
}

}  // namespace ZarvineVideoMedia
