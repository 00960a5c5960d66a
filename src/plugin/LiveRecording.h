#pragma once

#include <atomic>
#include <cstddef>
#include <mutex>
#include <vector>

namespace zarvine {

// The output as it is recorded. The audio thread only tries the lock: a block that meets it busy is
// missing from the recording.
struct LiveRecording {
  static constexpr size_t kSamples = 2'880'000;  // left and right in turn

  std::atomic<bool> armed{false};
  std::atomic<size_t> written{0};
  std::mutex lock;             // of the buffer
  std::vector<float> samples;  // kSamples from the start of a recording until it is saved
  bool saveFailed = false;     // the user decides what becomes of it; UI thread

  // Ended by itself, because the buffer was full. UI thread.
  bool IsFull() const { return !armed && !samples.empty() && !saveFailed; }
};

}  // namespace zarvine
