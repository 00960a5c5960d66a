#pragma once

#include <unistd.h>

#include <atomic>
#include <chrono>
#include <functional>
#include <future>
#include <thread>

#include "framework/core/Clock.h"
#include "framework/shell/AudioBackend.h"
#include "framework/shell/RealtimePriority.h"

namespace iplug {

// The calls of a device's thread, which may hang in its driver for seconds or for good. The stream
// is left behind then, and this with it.
class StreamCalls {
 public:
  AudioBackend::Callback callback;

  void Run(void* output, const void* input, int frames) {  // on the device's thread
    mIsCalling = true;
    if (!mIsEnding) callback(output, input, frames);
    mIsCalling = false;
  }

  // Afterwards the callback is not running and never will.
  void End() {
    mIsEnding = true;
    while (mIsCalling) std::this_thread::yield();
  }

 private:
  std::atomic<bool> mIsEnding{false}, mIsCalling{false};
};

// The thread on which a device calls.
class DeviceThread {
 public:
  void Calls() { mLastCall = Now(); }
  void WantsPriority() { mWaiting = gettid(); }

  // Any other thread.
  void BeginToWait() { mLastCall = Now(); }
  bool IsAlive() const { return Now() - mLastCall < kSilenceUntilGone; }
  void GivePriority() {  // if it wants that; now and then
    if (const pid_t thread = mWaiting.exchange(0)) RaisePriority(thread);
  }

 private:
  static constexpr int64_t kSilenceUntilGone = 3'000'000'000;  // ns; some start after 2 s
  std::atomic<int64_t> mLastCall{0};                           // ns
  std::atomic<pid_t> mWaiting{0};
};

// Runs what a driver or server may keep for ever on a thread of its own, and waits for it a moment.
// False: it goes on by itself.
inline bool CallOrLeave(std::chrono::milliseconds patience, std::function<void()> call) {
  std::promise<void> done;
  const std::future<void> whenDone = done.get_future();
  std::thread([call = std::move(call), done = std::move(done)]() mutable {
    call();
    call = nullptr;  // a stream that it closes goes with it
    done.set_value();
  }).detach();
  return whenDone.wait_for(patience) == std::future_status::ready;
}

}  // namespace iplug
