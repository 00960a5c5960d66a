#include "media/SampleReaderThread.h"

#include <utility>

namespace zarvine {

SampleReaderThread::~SampleReaderThread() {
  Forget();
  {
    const std::lock_guard lock(mMutex);
    mEnds = true;
  }
  mWake.notify_one();
  if (mThread.joinable()) mThread.join();
}

void SampleReaderThread::Ask(const std::string& path) {
  {
    const std::lock_guard lock(mMutex);
    mWanted = Wish{path, std::make_unique<iplug::BackgroundWork>()};
    mResult.reset();
    mStop = true;
  }
  mWake.notify_one();
  if (!mThread.joinable()) mThread = std::thread([this] { Run(); });
}

void SampleReaderThread::Forget() {
  const std::lock_guard lock(mMutex);
  mWanted.reset();
  mResult.reset();
  mStop = true;
}

std::optional<LoadedSample> SampleReaderThread::TakeResult() {
  const std::lock_guard lock(mMutex);
  return std::exchange(mResult, std::nullopt);
}

void SampleReaderThread::Run() {
  std::unique_lock lock(mMutex);
  while (true) {
    mWake.wait(lock, [this] { return mEnds || mWanted; });
    if (mEnds) return;
    const Wish wish = *std::exchange(mWanted, std::nullopt);
    mStop = false;
    lock.unlock();
    LoadedSample loaded = mRead(wish.path, mStop);
    lock.lock();
    if (!mStop) mResult = std::move(loaded);
  }
}

}  // namespace zarvine
