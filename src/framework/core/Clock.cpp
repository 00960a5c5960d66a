#include "framework/core/Clock.h"

#include <atomic>
#include <chrono>
#include <ctime>

namespace iplug {

namespace {

std::atomic<const ClockSource*> replacement{nullptr};

template <typename Unit, typename Clock>
int64_t SinceEpoch() {
  return std::chrono::duration_cast<Unit>(Clock::now().time_since_epoch()).count();
}

}  // namespace

int64_t Now() {
  const ClockSource* source = replacement.load(std::memory_order_acquire);
  if (source) return source->now(source->context);
  return SinceEpoch<std::chrono::nanoseconds, std::chrono::steady_clock>();
}

int64_t WallMicros() {
  const ClockSource* source = replacement.load(std::memory_order_acquire);
  if (source) return source->wallMicros(source->context);
  return SinceEpoch<std::chrono::microseconds, std::chrono::system_clock>();
}

std::string LocalTime(const char* format) {
  const time_t seconds = time_t(WallMicros() / 1'000'000);
  tm local{};
  if (!localtime_r(&seconds, &local)) return "";
  char text[256];
  return std::string(text, std::strftime(text, sizeof text, format, &local));
}

void SetClockSource(const ClockSource* source) {
  replacement.store(source, std::memory_order_release);
}

}  // namespace iplug
