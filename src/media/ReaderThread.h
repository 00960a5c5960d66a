#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>

#include "framework/core/BackgroundWork.h"

namespace zarvine {

// Reads files while the window stays alive. Only the newest wish counts: it ends the work on older
// ones.
template <typename Result>
class ReaderThread {
 public:
  // Runs on the thread, and should return soon once `stop` is true.
  using Read = std::function<Result(const std::atomic<bool>& stop)>;

  ReaderThread() = default;
  ~ReaderThread() {
    Forget();
    {
      const std::lock_guard lock(mMutex);
      mEnds = true;
    }
    mWake.notify_one();
    if (mThread.joinable()) mThread.join();
  }

  // These are called from one thread.
  void Ask(Read read) {
    {
      const std::lock_guard lock(mMutex);
      mWanted = Wish{std::move(read), std::make_unique<iplug::BackgroundWork>()};
      mResult.reset();
      mStop = true;
    }
    mWake.notify_one();
    if (!mThread.joinable()) mThread = std::thread([this] { Run(); });
  }
  void Forget() {  // nothing is wanted any more
    const std::lock_guard lock(mMutex);
    mWanted.reset();
    mResult.reset();
    mStop = true;
  }
  std::optional<Result> TakeResult() {  // once, when it is there
    const std::lock_guard lock(mMutex);
    return std::exchange(mResult, std::nullopt);
  }

 private:
  void Run() {
    std::unique_lock lock(mMutex);
    while (true) {
      mWake.wait(lock, [this] { return mEnds || mWanted; });
      if (mEnds) return;
      const Wish wish = *std::exchange(mWanted, std::nullopt);
      mStop = false;
      lock.unlock();
      Result result = wish.read(mStop);
      lock.lock();
      if (!mStop) mResult = std::move(result);
    }
  }

  std::mutex mMutex;
  std::condition_variable mWake;
  struct Wish {
    Read read;
    std::unique_ptr<iplug::BackgroundWork> work;
  };
  std::optional<Wish> mWanted;  // until the thread begins with it
  std::optional<Result> mResult;
  std::atomic<bool> mStop{false};  // the present work isn't wanted any more
  bool mEnds = false;
  std::thread mThread;  // from the first wish on
};

}  // namespace zarvine
