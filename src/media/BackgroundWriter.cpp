#include "media/BackgroundWriter.h"

#include <chrono>
#include <exception>
#include <utility>

namespace ZarvineVideoMedia {

namespace {

constexpr std::chrono::milliseconds kPause{2};  // before a busy writer is asked again

}  // namespace

EncoderLane::EncoderLane(Encode encode) : mEncode(std::move(encode)), mThread([this] { Run(); }) {}

AppendResult EncoderLane::Append(std::string& error, const std::function<void(Piece&)>& fill) {
  std::unique_lock lock(mMutex);
  if (mHasFailed) {
    error = mError;
    return AppendResult::Failed;
  }
  if (mCount == mPieces.size()) return AppendResult::Busy;
  Piece& piece = mPieces[(mFirst + mCount) % mPieces.size()];
  lock.unlock();  // the thread doesn't know of this piece yet
  fill(piece);
  lock.lock();
  ++mCount;
  mChanged.notify_all();
  return AppendResult::Accepted;
}

bool EncoderLane::WaitForAll(std::string& error) {
  std::unique_lock lock(mMutex);
  mChanged.wait(lock, [this] { return mCount == 0 || mHasFailed || mEnds; });
  if (mHasFailed) error = mError;
  return !mHasFailed;
}

void EncoderLane::End() {
  {
    const std::lock_guard lock(mMutex);
    mEnds = true;
  }
  mChanged.notify_all();
  if (mThread.joinable()) mThread.join();
}

AppendResult EncoderLane::EncodeSafely(Piece& piece, std::string& error) {
  try {
    return mEncode(piece, error);
  } catch (const std::exception& exception) {
    error = exception.what();
    return AppendResult::Failed;
  }
}

void EncoderLane::Run() {
  std::unique_lock lock(mMutex);
  while (true) {
    mChanged.wait(lock, [this] { return mEnds || mCount > 0; });
    if (mEnds) return;
    Piece& piece = mPieces[mFirst];
    lock.unlock();
    std::string error;
    const AppendResult result = EncodeSafely(piece, error);
    if (result == AppendResult::Busy) std::this_thread::sleep_for(kPause);
    lock.lock();
    if (result == AppendResult::Busy) continue;
    if (result == AppendResult::Failed) {
      mHasFailed = true;
      mError = error;
    }
    mFirst = (mFirst + 1) % mPieces.size();
    --mCount;
    mChanged.notify_all();
    if (mHasFailed) return;
  }
}

BackgroundWriter::BackgroundWriter(std::unique_ptr<Writer> writer, int channels)
    : mWriter(std::move(writer)),
      mChannels(channels),
      mPictures([this](EncoderLane::Piece& piece, std::string& error) {
        return mWriter->AppendVideoFrame(piece.picture, piece.index, error);
      }),
      mSounds([this](EncoderLane::Piece& piece, std::string& error) {
        return mWriter->AppendAudio(piece.sound.data(), int(piece.sound.size()) / mChannels,
                                    piece.index, error);
      }) {}

AppendResult BackgroundWriter::AppendVideoFrame(Frame& frame, int64_t index, std::string& error) {
  return mPictures.Append(error, [&](EncoderLane::Piece& piece) {
    piece.index = index;
    std::swap(piece.picture, frame);
  });
}

AppendResult BackgroundWriter::AppendAudio(const float* samples, int frames, int64_t first,
                                           std::string& error) {
  if (frames <= 0) return AppendResult::Accepted;
  return mSounds.Append(error, [&](EncoderLane::Piece& piece) {
    piece.index = first;
    piece.sound.assign(samples, samples + size_t(frames) * size_t(mChannels));
  });
}

bool BackgroundWriter::EndVideoStream(std::string& error) {
  return mPictures.WaitForAll(error) && mWriter->EndVideoStream(error);
}

bool BackgroundWriter::EndAudioStream(std::string& error) {
  return mSounds.WaitForAll(error) && mWriter->EndAudioStream(error);
}

bool BackgroundWriter::Finalize(std::string& error) {
  return mSounds.WaitForAll(error) && mPictures.WaitForAll(error) && mWriter->Finalize(error);
}

void BackgroundWriter::Abort() {
  mPictures.End();
  mSounds.End();
  mWriter->Abort();
}

}  // namespace ZarvineVideoMedia
