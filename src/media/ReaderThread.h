#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <utility>

#include "framework/core/BackgroundWork.h"

namespace zarvine {

// Reads files while the window stays alive. Only the newest wish counts: it ends the work on older
// ones. Nobody waits for the thread, since some pictures keep a library busy for ever. They can't
// be told to stop either, so each takes a reader of its own.
template <typename Result>
class ReaderThread {
 public:
  // Runs on the thread, and should return soon once `stop` is true. It may outlive everything, the
  // plug-in too, and owns what it uses.
  using Read = std::function<Result(const std::atomic<bool>& stop)>;

  ReaderThread() = default;
  ~ReaderThread() { Forget(); }
  ReaderThread(const ReaderThread&) = delete;
  ReaderThread& operator=(const ReaderThread&) = delete;

  // These are called from one thread.
  void Ask(Read read) {
    Forget();
    const std::lock_guard lock(mShared->mutex);
    mShared->wanted = std::move(read);
    mShared->work = std::make_unique<iplug::BackgroundWork>();
    if (mShared->isRunning) return;
    iplug::RunUnattended([shared = mShared] { shared->Run(); });
    mShared->isRunning = true;
  }
  void Forget() {  // nothing is wanted any more
    const std::lock_guard lock(mShared->mutex);
    mShared->wanted = nullptr;
    mShared->result.reset();
    mShared->work.reset();
    mShared->stop = true;
  }
  std::optional<Result> TakeResult() {  // once, when it is there
    const std::lock_guard lock(mShared->mutex);
    return std::exchange(mShared->result, std::nullopt);
  }

 private:
  struct Shared {
    void Run() {
      std::unique_lock lock(mutex);
      while (wanted) {
        const Read read = std::exchange(wanted, nullptr);
        stop = false;
        lock.unlock();
        Result found = read(stop);
        lock.lock();
        if (stop) continue;
        result = std::move(found);
        work.reset();
      }
      isRunning = false;
    }

    std::mutex mutex;
    Read wanted;  // until the thread begins with it
    std::optional<Result> result;
    std::unique_ptr<iplug::BackgroundWork> work;  // while somebody waits for the result
    std::atomic<bool> stop{false};                // the present work isn't wanted any more
    bool isRunning = false;
  };
  const std::shared_ptr<Shared> mShared = std::make_shared<Shared>();
};

}  // namespace zarvine
