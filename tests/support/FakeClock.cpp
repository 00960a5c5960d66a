/*
 * Replaces the program's clock with one that moves only through Advance, which also runs the
 * loop's due work. Clocks that overlap share one time, and the last to go restores the real
 * source.
 */
#include "support/FakeClock.h"

#include <atomic>

#include "framework/core/Clock.h"
#include "framework/core/UiLoop.h"

namespace {

constexpr int64_t kStart = 1'000'000'000'000;          // steady ns
constexpr int64_t kWallStart = 1'767'268'800'000'000;  // 1 January 2026, 12:00 UTC, µs
std::atomic<int64_t> steadyTime{kStart};
int clocks = 0;

const iplug::ClockSource source = {
    [](void*) { return steadyTime.load(); },
    [](void*) { return kWallStart + (steadyTime.load() - kStart) / 1000; }, nullptr};

}  // namespace

FakeClock::FakeClock() {
  if (clocks++ > 0) return;
  steadyTime = kStart;
  iplug::SetClockSource(&source);
}

FakeClock::~FakeClock() {
  if (--clocks == 0) iplug::SetClockSource(nullptr);
}

void FakeClock::Advance(int64_t ns) {
  iplug::UiLoop& loop = iplug::UiLoop::Get();
  const int64_t target = steadyTime + ns;
  while (loop.NextDue() <= target) {
    // Stops at each due moment, so work sees its own time; overdue work never turns the clock
    // back.
    if (loop.NextDue() > steadyTime) steadyTime = loop.NextDue();
    loop.Idle();
  }
  steadyTime = target;
  loop.Idle();
}
