#pragma once

#include <array>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

#include "media/VideoMedia.h"

namespace ZarvineVideoMedia {

// What waits for a thread that encodes it.
class EncoderLane {
 public:
  struct Piece {  // keeps its memory for the next one
    int64_t index = 0;
    Frame picture;
    std::vector<float> sound;
  };
  using Encode = std::function<AppendResult(Piece&, std::string& error)>;

  explicit EncoderLane(Encode encode);
  ~EncoderLane() { End(); }

  // Busy while a few pieces wait. An error of an earlier one comes now.
  AppendResult Append(std::string& error, const std::function<void(Piece&)>& fill);
  bool WaitForAll(std::string& error);
  void End();  // what still waits is dropped

 private:
  void Run();
  AppendResult EncodeSafely(Piece& piece, std::string& error);

  const Encode mEncode;
  std::array<Piece, 8> mPieces;  // a ring
  std::mutex mMutex;             // of what follows
  std::condition_variable mChanged;
  size_t mFirst = 0, mCount = 0;  // of the pieces that wait
  bool mEnds = false, mHasFailed = false;
  std::string mError;
  std::thread mThread;
};

// Lets another writer encode on threads of its own, one for pictures and one for sound, while its
// user makes the next ones.
class BackgroundWriter final : public Writer {
 public:
  BackgroundWriter(std::unique_ptr<Writer> writer, int channels);

  AppendResult AppendVideoFrame(Frame& frame, int64_t index, std::string& error) override;
  AppendResult AppendAudio(const float* samples, int frames, int64_t first,
                           std::string& error) override;
  // These wait for all that was taken.
  bool EndVideoStream(std::string& error) override;
  bool EndAudioStream(std::string& error) override;
  bool Finalize(std::string& error) override;
  void Abort() override;

 private:
  const std::unique_ptr<Writer> mWriter;  // the lanes' while pieces wait
  const int mChannels;
  EncoderLane mPictures, mSounds;
};

}  // namespace ZarvineVideoMedia
