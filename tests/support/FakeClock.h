#pragma once

#include <cstdint>

constexpr int64_t kMillisecond = 1'000'000;  // ns

// Steady and wall clock that stand still until a test moves them. All of them share one time, so
// that the hosts and editors of a test stay in step. Make one before the plug-in. UI thread.
class FakeClock {
 public:
  FakeClock();
  ~FakeClock();
  FakeClock(const FakeClock&) = delete;
  FakeClock& operator=(const FakeClock&) = delete;

  // Runs every tick and frame on the way at its own time.
  void Advance(int64_t ns);
};
