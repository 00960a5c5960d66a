#pragma once

#include <array>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "media/VideoMedia.h"

namespace ZarvineVideoMedia {

// Lets another writer encode on a thread of its own, while its user makes the next pictures. It is
// busy while a few of them wait. An error of the other writer comes with the next call.
class BackgroundWriter final : public Writer {
 public:
  BackgroundWriter(std::unique_ptr<Writer> writer, int channels);
  ~BackgroundWriter() override;

  AppendResult AppendVideoFrame(Frame& frame, int64_t index, std::string& error) override;
  AppendResult AppendAudio(const float* samples, int frames, int64_t first,
                           std::string& error) override;
  // These wait for all that was taken.
  bool EndVideoStream(std::string& error) override;
  bool EndAudioStream(std::string& error) override;
  bool Finalize(std::string& error) override;
  void Abort() override;

 private:
  struct Piece {  // keeps its memory for the next one
    bool isPicture = false;
    int64_t index = 0;
    Frame picture;
    std::vector<float> sound;
  };

  template <typename Fill>
  AppendResult Append(std::string& error, Fill&& fill);
  bool WaitForAll(std::string& error);
  AppendResult HandOver(Piece& piece, std::string& error);
  void Run();
  void End();

  const std::unique_ptr<Writer> mWriter;  // the thread's while pieces wait
  const int mChannels;
  std::array<Piece, 8> mPieces;  // a ring
  std::mutex mMutex;             // of what follows
  std::condition_variable mChanged;
  size_t mFirst = 0, mCount = 0;  // of the pieces that wait
  bool mEnds = false, mHasFailed = false;
  std::string mError;
  std::thread mThread;
};

}  // namespace ZarvineVideoMedia
