#pragma once

#include <algorithm>
#include <atomic>
#include <functional>
#include <iterator>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

namespace iplug {

// Held by the thread that runs the UI loop's callbacks, and by those that must not meet one. It may
// take it again. Hosts save and restore plug-ins under locks of their own, which their answers to
// the plug-in need, too: who called a host while holding this one could wait for ever.
class LoopLock {
 public:
  void lock() {
    if (IsMine()) {
      ++mDepth;
    } else {
      Take(1);
    }
  }
  void unlock() {
    if (--mDepth == 0) Return();
  }

  // Tells a host something: now, or as soon as this thread doesn't hold the lock any more, and has
  // told all that came before.
  void WhenFree(std::function<void()> tell) {
    if (IsMine()) {
      mUntold.push_back(std::move(tell));
    } else {
      TellInTurn({std::move(tell)});
    }
  }
  // Asks a host something, for whose answer the caller waits. Others may hold the lock meanwhile.
  template <typename Ask>
  auto LetGo(Ask ask) {
    if (!IsMine()) return ask();
    const int depth = std::exchange(mDepth, 0);
    Return();
    const auto answer = ask();
    Take(depth);
    return answer;
  }

 private:
  using Calls = std::vector<std::function<void()>>;

  bool IsMine() const {
    return mOwner.load(std::memory_order_relaxed) == std::this_thread::get_id();
  }
  void Take(int depth) {
    mMutex.lock();
    mOwner = std::this_thread::get_id();
    mDepth = depth;
  }
  void Return() {
    Calls untold = std::exchange(mUntold, {});
    mOwner = std::thread::id();
    mMutex.unlock();
    if (!untold.empty()) TellInTurn(std::move(untold));
  }

  // A host may call the plug-in, or run its own loop, before it returns from one of the calls. What
  // comes of that waits for its turn: a gesture would end before its last change.
  static void TellInTurn(Calls calls) {
    thread_local Calls* underWay = nullptr;
    if (underWay) {
      std::move(calls.begin(), calls.end(), std::back_inserter(*underWay));
      return;
    }
    underWay = &calls;
    for (size_t i = 0; i < calls.size(); ++i) std::exchange(calls[i], nullptr)();
    underWay = nullptr;
  }

  std::mutex mMutex;
  std::atomic<std::thread::id> mOwner{};
  // How often the owner has taken it.
  int mDepth = 0;
  Calls mUntold;
};

}  // namespace iplug
