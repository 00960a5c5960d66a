#pragma once

#include <cstdint>
#include <functional>
#include <utility>

#include "framework/core/UiLoop.h"

namespace iplug {

// A timer of the UI loop that ends with its owner. UI thread.
class UiTimer {
 public:
  UiTimer() = default;
  ~UiTimer() { Stop(); }
  UiTimer(const UiTimer&) = delete;
  UiTimer& operator=(const UiTimer&) = delete;

  // `due` may stop the timer or start it anew.
  void Start(int64_t periodNs, std::function<void()> due) {
    Stop();
    mHandle = UiLoop::Get().AddTimer(periodNs, std::move(due));
  }
  void Stop() {
    if (mHandle != 0) UiLoop::Get().Remove(std::exchange(mHandle, 0));
  }
  bool IsRunning() const { return mHandle != 0; }

 private:
  UiLoop::Handle mHandle = 0;
};

}  // namespace iplug
