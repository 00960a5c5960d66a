#include "media/VideoReader.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace ZarvineVideoMedia {

namespace {

constexpr size_t kLargeCache = 180, kSmallCache = 12;  // frames
constexpr size_t kMostBytes = 256 << 20;               // of a cache, whatever the frames' size
constexpr double kFarAhead = 0.5;         // seconds from which on searching beats decoding
constexpr double kBeforeEnd = 0.0001;     // seconds; the last moment of a film
constexpr double kTimeStampStep = 0.001;  // seconds; some files don't tell time any finer
constexpr int kDecoderThreads = 2;

// The turned picture's pixel (x, y) comes from `origin` + x * column + y * row.
struct Turn {
  ptrdiff_t origin, column, row;  // bytes
};

Turn TurnUpright(int rotation, int width, int height, ptrdiff_t stride) {  // of what is stored
  constexpr ptrdiff_t kPixel = 4;
  switch (rotation) {
    case 90:
      return {(height - 1) * stride, -stride, kPixel};
    case 180:
      return {(height - 1) * stride + (width - 1) * kPixel, -kPixel, -stride};
    case 270:
      return {(width - 1) * kPixel, stride, -kPixel};
    default:
      return {0, kPixel, stride};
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
  const double first = hasVideo ? std::max(info.videoStart, 0.0) : 0;
  double last = std::max(info.duration - kBeforeEnd, first);
  if (hasVideo) {
    last = std::min(last, std::max(first, info.videoStart + info.videoLength - kBeforeEnd));
  }
  const double wanted = std::isfinite(position) ? std::clamp(position, 0.0, 1.0) : 0;
  return std::clamp(start + wanted * length, first, last);
}

std::unique_ptr<Reader> CreateReader(const std::string& path, std::string& error, int maxDimension,
                                     bool largeCache) {
  auto reader = std::make_unique<VideoReader>(path, maxDimension, largeCache);
  if (reader->Ok()) return reader;
  error = reader->Error();
  return nullptr;
}

VideoReader::VideoReader(const std::string& path, int maxDimension, bool largeCache)
    : mDecoder(path, kDecoderThreads), mCapacity(largeCache ? kLargeCache : kSmallCache) {
  if (!mDecoder.Ok()) {
    mError = mDecoder.Error();
    return;
  }
  ReadInfo(largeCache ? 0 : maxDimension);
  if (!(mInfo.duration > 0)) mError = "The selected video has no usable duration.";
  const size_t bytes = size_t(mInfo.width) * size_t(mInfo.height) * 4;
  mCapacity = std::clamp<size_t>(kMostBytes / bytes, 1, mCapacity);
}

void VideoReader::ReadInfo(int maxDimension) {
  const iplug::VideoDecoder::Info& file = mDecoder.GetInfo();
  mInfo.width = file.width;
  mInfo.height = file.height;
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

bool VideoReader::ReadFrame(double time, Frame& frame, std::string& error) {
  if (!Ok()) {
    error = mError;
    return false;
  }
  const double last = std::max(mInfo.duration - kBeforeEnd, 0.0);
  const double wanted = std::isfinite(time) ? std::clamp(time, 0.0, last) : 0;
  const SharedFrame found = Find(wanted, error);
  if (!found) return false;
  frame = *found;
  return true;
}

VideoReader::SharedFrame VideoReader::Find(double wanted, std::string& error) {
  // Before the first picture that one shows.
  const double time = std::max(wanted, mInfo.videoStart) + kTimeStampStep;
  auto known = mCache.upper_bound(time);
  if (known != mCache.begin() && time < (--known)->second.end) {
    known->second.lastUse = ++mUses;
    return known->second.frame;
  }
  if (!MoveTo(time)) {
    if (!mLast) {
      error = "The system could not decode the sampled video frame.";
      return nullptr;
    }
    auto still = std::make_shared<Frame>(*mLast);
    still->time = wanted;
    return still;
  }
  const SharedFrame frame = Convert();
  if (!frame) {
    error = "The system could not access the decoded video frame.";
    return nullptr;
  }
  Keep(frame);
  return frame;
}

// To the last picture that has begun by then.
bool VideoReader::MoveTo(double time) {
  const bool isAhead = mDecoder.Time() >= 0 && time >= mDecoder.Time();
  if (!isAhead || time > mDecoder.End() + kFarAhead) {
    ++mSeeks;
    if (!mDecoder.Seek(time)) return false;
    mDecoder.Next();
  }
  while (mDecoder.End() <= time && mDecoder.Next() == iplug::VideoDecoder::Result::kPicture) {
  }
  return mDecoder.Time() >= 0;
}

VideoReader::SharedFrame VideoReader::Convert() {
  const int rotation = mDecoder.GetInfo().rotation;
  int width = mInfo.width, height = mInfo.height;
  if (rotation % 180 != 0) std::swap(width, height);
  const iplug::VideoDecoder::Pixels stored = mDecoder.Convert(width, height);
  if (!stored.bytes) return nullptr;

  auto frame = std::make_shared<Frame>();
  frame->width = mInfo.width;
  frame->height = mInfo.height;
  frame->time = mDecoder.Time();
  frame->pixels.resize(size_t(mInfo.width) * size_t(mInfo.height) * 4);
  const Turn turn = TurnUpright(rotation, width, height, ptrdiff_t(stored.stride));
  uint8_t* to = frame->pixels.data();
  for (int y = 0; y < frame->height; ++y) {
    const uint8_t* from = stored.bytes + turn.origin + y * turn.row;
    if (rotation == 0) {
      std::memcpy(to, from, size_t(frame->width) * 4);
      to += size_t(frame->width) * 4;
      continue;
    }
    for (int x = 0; x < frame->width; ++x, from += turn.column, to += 4) std::memcpy(to, from, 4);
  }
  return frame;
}

void VideoReader::Keep(const SharedFrame& frame) {
  mLast = frame;
  mCache[frame->time] = {frame, mDecoder.End(), ++mUses};
  if (mCache.size() <= mCapacity) return;
  mCache.erase(std::min_element(mCache.begin(), mCache.end(), [](const auto& a, const auto& b) {
    return a.second.lastUse < b.second.lastUse;
  }));
}

void VideoReader::PrefetchRange(double start, double end) {
  if (!Ok()) return;
  const double step = 1 / std::clamp(mInfo.frameRate, 1.0, 60.0);
  const double last = MapClipTime(mInfo, std::max(start, end));
  std::string ignored;
  size_t read = 0;
  for (double time = MapClipTime(mInfo, std::min(start, end));
       time <= last && read < kLargeCache && mCache.size() < mCapacity; time += step, ++read) {
    Find(time, ignored);
  }
}

}  // namespace ZarvineVideoMedia
