#pragma once

#include <atomic>
#include <thread>

#include "plugin/LiveWaveformRing.h"

namespace zarvine {

// A render that plays the instrument faster than real time. While it is active the engines belong
// to its thread: everybody else's blocks are silent.
struct OfflineRender {
  std::atomic<bool> active{false};
  std::atomic<std::thread::id> threadId{};
  std::atomic<double> tempo{120};
  std::atomic<bool> cancel{false};
  std::thread thread;
  WaveformTapSet* waveforms = nullptr;  // of a render with video; under the engine lock

  // Waits for the render to end; never called by its own thread.
  void Stop() {
    cancel = true;
    if (thread.joinable()) thread.join();
    active = false;
  }

  bool IsActiveElsewhere() const { return active && threadId != std::this_thread::get_id(); }
};

}  // namespace zarvine
