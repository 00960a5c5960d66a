#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

// Videos in and out, for everything that shows or makes them: nobody else knows which library reads
// them. Errors come back as sentences for people. One thread at a time works with an object; frames
// are plain data and go anywhere.
namespace ZarvineVideoMedia {

struct Frame {
  int width = 0, height = 0;
  double time = 0;              // when it begins, in seconds
  std::vector<uint8_t> pixels;  // R, G, B, A from top to bottom, without gaps

  bool IsValid() const {
    return width > 0 && height > 0 && pixels.size() == size_t(width) * size_t(height) * 4;
  }
};

using SharedFrame = std::shared_ptr<const Frame>;

struct VideoInfo {
  int width = 0, height = 0;  // of the frames that are delivered, upright
  double duration = 0;        // seconds, as all of these
  double frameRate = 30;      // pictures a second; 30 where that varies
  double videoStart = 0, videoLength = 0;
  double audioStart = 0, audioLength = 0;  // 0 without sound
};

// The time in the film that belongs to a position of 0..1 in its sound, or in its pictures where it
// has no sound.
double MapClipTime(const VideoInfo& info, double position);

class Reader {
 public:
  virtual ~Reader() = default;
  virtual const VideoInfo& Info() const = 0;
  // What shows at that time. It can take seconds where key pictures are rare: `isStopped`, if there
  // is one, is asked often and ends it without an error.
  virtual bool ReadFrame(double time, SharedFrame& frame, std::string& error,
                         const std::function<bool()>& isStopped = {}) = 0;
  // Reads what lies between two positions (see MapClipTime) as far as the cache has room.
  virtual void PrefetchRange(double start, double end) = 0;
};

enum class AppendResult {
  Accepted,
  Busy,  // try again later
  Failed,
};

// Pictures and sound may come from a thread each.
class Writer {
 public:
  virtual ~Writer() = default;  // an unfinished file is the caller's to delete
  // It may keep the memory of a frame that it accepts, and leave another one to paint over.
  virtual AppendResult AppendVideoFrame(Frame& frame, int64_t index, std::string& error) = 0;
  // Interleaved; `first` is the index of the first frame.
  virtual AppendResult AppendAudio(const float* samples, int frames, int64_t first,
                                   std::string& error) = 0;
  virtual bool EndVideoStream(std::string& error) = 0;
  virtual bool EndAudioStream(std::string& error) = 0;
  virtual bool Finalize(std::string& error) = 0;  // true: the file is complete
  virtual void Abort() = 0;
};

// Null with an error. Frames get no larger than `maxDimension` (0: any) on their longer side; those
// with a large cache always keep their size.
std::unique_ptr<Reader> CreateReader(const std::string& path, std::string& error, int maxDimension,
                                     bool largeCache);
// MP4 with H.264 and AAC. Null with an error.
std::unique_ptr<Writer> CreateWriter(const std::string& path, int width, int height,
                                     int framesPerSecond, double sampleRate, int channels,
                                     std::string& error);

}  // namespace ZarvineVideoMedia
