#pragma once

#include <atomic>
#include <mutex>
#include <thread>

namespace zarvine {

// The engine lock. Whoever holds it may take it again, and can tell that it does.
class EngineMutex {
 public:
  void lock() {
    mWaiting.fetch_add(1, std::memory_order_relaxed);
    mMutex.lock();
    mWaiting.fetch_sub(1, std::memory_order_relaxed);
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
  // Somebody waits for it. Who takes it again and again should make room for them.
  bool IsWanted() const { return mWaiting.load(std::memory_order_relaxed) > 0; }

 private:
  void Enter() {
    if (mDepth++ == 0) mOwner.store(std::this_thread::get_id(), std::memory_order_relaxed);
  }

  std::recursive_mutex mMutex;
  std::atomic<int> mWaiting{0};
  int mDepth = 0;  // under the lock
  std::atomic<std::thread::id> mOwner{};
};

}  // namespace zarvine
