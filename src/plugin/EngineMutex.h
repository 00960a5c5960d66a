#pragma once

#include <atomic>
#include <mutex>
#include <thread>

namespace zarvine {

// The engine lock. Whoever holds it may take it again, and can tell that it does.
class EngineMutex {
 public:
  void lock() {
    mMutex.lock();
    Enter();
  }
  bool try_lock() {
    if (!mMutex.try_lock()) return false;
    Enter();
    return true;
  }
  void unlock() {
    if (--mDepth == 0) mOwner.store({}, std::memory_order_relaxed);
    mMutex.unlock();
  }
  bool IsMine() const {
    return mOwner.load(std::memory_order_relaxed) == std::this_thread::get_id();
  }

 private:
  void Enter() {
    if (mDepth++ == 0) mOwner.store(std::this_thread::get_id(), std::memory_order_relaxed);
  }

  std::recursive_mutex mMutex;
  int mDepth = 0;  // under the lock
  std::atomic<std::thread::id> mOwner{};
};

}  // namespace zarvine
