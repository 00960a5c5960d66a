#include "media/BackgroundWriter.h"

#include <chrono>
#include <exception>
#include <utility>

namespace ZarvineVideoMedia {

namespace {

constexpr std::chrono::milliseconds kPause{2};  // before a busy writer is asked again

}  // namespace

BackgroundWriter::BackgroundWriter(std::unique_ptr<Writer> writer, int channels)
    : mWriter(std::move(writer)), mChannels(channels), mThread([this] { Run(); }) {}

BackgroundWriter::~BackgroundWriter() { End(); }

AppendResult BackgroundWriter::AppendVideoFrame(Frame& frame, int64_t index, std::string& error) {
  return Append(error, [&](Piece& piece) {
    piece.isPicture = true;
    piece.index = index;
    std::swap(piece.picture, frame);
  });
}

AppendResult BackgroundWriter::AppendAudio(const float* samples, int frames, int64_t first,
                                           std::string& error) {
  if (frames <= 0) return AppendResult::Accepted;
  return Append(error, [&](Piece& piece) {
    piece.isPicture = false;
    piece.index = first;
    piece.sound.assign(samples, samples + size_t(frames) * size_t(mChannels));
  });
}

template <typename Fill>
AppendResult BackgroundWriter::Append(std::string& error, Fill&& fill) {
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

bool BackgroundWriter::WaitForAll(std::string& error) {
  std::unique_lock lock(mMutex);
  mChanged.wait(lock, [this] { return mCount == 0 || mHasFailed || mEnds; });
  if (mHasFailed) error = mError;
  return !mHasFailed;
}

bool BackgroundWriter::EndVideoStream(std::string& error) {
  return WaitForAll(error) && mWriter->EndVideoStream(error);
}

bool BackgroundWriter::EndAudioStream(std::string& error) {
  return WaitForAll(error) && mWriter->EndAudioStream(error);
}

bool BackgroundWriter::Finalize(std::string& error) {
  return WaitForAll(error) && mWriter->Finalize(error);
}

void BackgroundWriter::Abort() {
  End();
  mWriter->Abort();
}

void BackgroundWriter::End() {
  {
    const std::lock_guard lock(mMutex);
    mEnds = true;
  }
  mChanged.notify_all();
  if (mThread.joinable()) mThread.join();
}

AppendResult BackgroundWriter::HandOver(Piece& piece, std::string& error) {
  try {
    if (piece.isPicture) return mWriter->AppendVideoFrame(piece.picture, piece.index, error);
    return mWriter->AppendAudio(piece.sound.data(), int(piece.sound.size()) / mChannels,
                                piece.index, error);
  } catch (const std::exception& exception) {
    error = exception.what();
    return AppendResult::Failed;
  }
}

void BackgroundWriter::Run() {
  std::unique_lock lock(mMutex);
  while (true) {
    mChanged.wait(lock, [this] { return mEnds || mCount > 0; });
    if (mEnds) return;
    Piece& piece = mPieces[mFirst];
    lock.unlock();
    std::string error;
    const AppendResult result = HandOver(piece, error);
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

}  // namespace ZarvineVideoMedia
