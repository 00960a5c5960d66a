#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <utility>

#include "framework/core/BackgroundWork.h"

namespace zarvine {

// Reads files while the window stays alive. Only the newest wish counts: it ends the work on older
// ones, and begins after that, so that their memory is free. Some drawings keep a library busy for
// ever, and it can't be told to stop: the next wish gives them a moment, and whoever leaves doesn't
// wait at all.
template <typename Result>
class ReaderThread {
 public:
  // Runs on a thread, and should return soon once `stop` is true. It may outlive everything, the
  // plug-in too, and owns what it uses.
  using Read = std::function<Result(const std::atomic<bool>& stop)>;

  ReaderThread() = default;
  ~ReaderThread() { Forget(); }
  ReaderThread(const ReaderThread&) = delete;
  ReaderThread& operator=(const ReaderThread&) = delete;

  // These are called from one thread. `patience`: that the next wish has with this one.
  void Ask(Read read, std::chrono::seconds patience = std::chrono::seconds(2)) {
    Forget();
    const std::lock_guard lock(mShared->mutex);
    mShared->wanted = std::move(read);
    mShared->wantedPatience = patience;
    mShared->work = std::make_unique<iplug::BackgroundWork>();
    if (mShared->isNextThere) return;
    iplug::RunUnattended([shared = mShared] { shared->Run(); });
    mShared->isNextThere = true;
  }
  void Forget() {  // nothing is wanted any more
    const std::lock_guard lock(mShared->mutex);
    mShared->wanted = nullptr;
    mShared->result.reset();
    mShared->work.reset();
    if (mShared->stop) *mShared->stop = true;
    mShared->change.notify_all();
  }
  std::optional<Result> TakeResult() {  // once, when it is there
    const std::lock_guard lock(mShared->mutex);
    return std::exchange(mShared->result, std::nullopt);
  }

 private:
  struct Shared {
    void Run() {
      std::unique_lock lock(mutex);
      change.wait_for(lock, patience, [this] { return !stop || !wanted; });
      isNextThere = false;
      if (!wanted) return;
      const Read read = std::exchange(wanted, nullptr);
      patience = wantedPatience;
      const auto own = stop = std::make_shared<std::atomic<bool>>(false);
      lock.unlock();
      Result found = read(*own);
      lock.lock();
      if (stop == own) {
        stop.reset();
        change.notify_all();
      }
      if (*own) return;
      result = std::move(found);
      work.reset();
    }

    std::mutex mutex;
    std::condition_variable change;
    Read wanted;               // until a thread begins with it
    bool isNextThere = false;  // the thread that will begin with it
    std::chrono::seconds wantedPatience{};
    std::shared_ptr<std::atomic<bool>> stop;  // of the newest work that is under way
    std::chrono::seconds patience{};          // with that
    std::optional<Result> result;
    std::unique_ptr<iplug::BackgroundWork> work;  // while somebody waits for the result
  };
  const std::shared_ptr<Shared> mShared = std::make_shared<Shared>();
};

}  // namespace zarvine
