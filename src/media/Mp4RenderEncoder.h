#pragma once

#include <atomic>
#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "media/VideoMedia.h"

namespace zarvine {

// Hands the pictures and the sound of a render to a video writer, in order and at the writer's
// pace: who is far ahead of it waits, and gives up when it takes nothing for half a minute. One
// thread.
class Mp4RenderEncoder {
 public:
  static constexpr int kFrameRate = 30;
  static constexpr size_t kMostWaiting = 45;  // pictures, before the render waits

  Mp4RenderEncoder(std::unique_ptr<ZarvineVideoMedia::Writer> writer,
                   const std::atomic<bool>& cancel);
  ~Mp4RenderEncoder();  // an unfinished file is the caller's to delete

  // Takes the picture and leaves another one to paint over. `sound` is interleaved stereo from
  // frame `firstFrame` on. False, as in Flush: cancelled, or else Error says why.
  bool QueueAudioVideo(ZarvineVideoMedia::Frame& picture, int64_t index, std::vector<float> sound,
                       int64_t firstFrame);
  bool Flush();  // true: the file is complete
  const std::string& Error() const { return mError; }

 private:
  struct Picture {
    int64_t index;
    ZarvineVideoMedia::Frame frame;
  };
  struct Sound {
    int64_t firstFrame;
    std::vector<float> samples;
  };

  bool DrainQueues();
  template <typename GiveUp>
  bool DrainTo(size_t pictures, size_t sounds, GiveUp giveUp);
  bool Fail(const char* error);

  std::unique_ptr<ZarvineVideoMedia::Writer> mWriter;  // null once the file is complete
  const std::atomic<bool>& mCancel;
  std::deque<Picture> mPictures;
  std::deque<Sound> mSounds;
  std::vector<ZarvineVideoMedia::Frame> mSpare;  // to be painted again
  std::string mError;
};

}  // namespace zarvine
