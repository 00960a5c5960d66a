#pragma once

#include <cstdint>
#include <string>

namespace iplug {

// Steady time in nanoseconds; any thread.
int64_t Now();

// Microseconds since 1970.
int64_t WallMicros();

// Local date and time in the form of strftime, such as "%Y%m%d_%H%M%S"; "" when it can't be told.
std::string LocalTime(const char* format);

// Tests and offline tools replace the clocks; null brings the real ones back. `now` gives steady
// nanoseconds, `wallMicros` microseconds since 1970. Set while no other thread asks.
struct ClockSource {
  int64_t (*now)(void* context);
  int64_t (*wallMicros)(void* context);
  void* context;
};
void SetClockSource(const ClockSource* source);

}  // namespace iplug
