#pragma once

#include <deque>
#include <map>
#include <mutex>

#include "framework/media/VideoDecoder.h"
#include "media/VideoMedia.h"

namespace ZarvineVideoMedia {

// Frames whose memory is used again, whoever lets go of them last: the system takes longer to give
// new memory than a picture takes to be converted into it.
class FrameMemory : public std::enable_shared_from_this<FrameMemory> {
 public:
  std::shared_ptr<Frame> Make();  // what it holds is of an earlier one

 private:
  static constexpr size_t kMostSpare = 2;
  std::mutex mMutex;
  std::vector<std::unique_ptr<Frame>> mSpare;
};

// Shows a film at any time. Going on by a frame decodes one picture; only jumps search the file.
class VideoReader final : public Reader {
 public:
  VideoReader(const std::string& path, int maxDimension, bool largeCache);

  bool Ok() const { return mError.empty(); }
  const std::string& Error() const { return mError; }
  size_t CacheCapacity() const { return mCapacity; }  // frames
  int SeekCount() const { return mSeeks; }

  const VideoInfo& Info() const override { return mInfo; }
  bool ReadFrame(double time, SharedFrame& frame, std::string& error,
                 const std::function<bool()>& isStopped) override;
  void PrefetchRange(double start, double end) override;

 private:
  struct Cached {
    SharedFrame frame;
    double end;        // when the next one takes its place
    uint64_t lastUse;  // larger is later
  };

  struct Passed {
    double time, end;
    iplug::VideoDecoder::Picture decoded;
    SharedFrame frame;  // in its place where that is smaller
  };

  void ReadInfo(int maxDimension);
  SharedFrame Find(double time, std::string& error, const std::function<bool()>& isStopped = {});
  bool MoveTo(double time, const std::function<bool()>& isStopped);
  void Pass();
  SharedFrame Convert(const Passed& picture);
  SharedFrame Show(const Passed& picture, std::string& error);

  iplug::VideoDecoder mDecoder;
  VideoInfo mInfo;
  std::string mError;
  size_t mCapacity;
  std::map<double, Cached> mCache;  // by the time at which they begin
  const std::shared_ptr<FrameMemory> mFrames = std::make_shared<FrameMemory>();
  uint64_t mUses = 0;
  int mSeeks = 0;
  std::deque<Passed> mPassed;  // on the last search, in order; the latest ones
  size_t mMostPassed = 1;
  bool mConvertsPassed = false;
  std::vector<uint8_t> mStored;  // a picture that isn't upright yet
  SharedFrame mLast;             // that was decoded
};

}  // namespace ZarvineVideoMedia
