#include "framework/shell/RealtimePriority.h"

#include <gtest/gtest.h>
#include <sched.h>
#include <unistd.h>

#include <thread>

#include "framework/core/Clock.h"

namespace iplug {
namespace {

// The system would end the whole program after 0.2 s.
TEST(RealtimePriority, WhoWorksWithoutAPauseGivesItBackAndLivesOn) {
  if (!CanRaisePriority()) GTEST_SKIP() << "this user may not have it";
  int before = -1, after = -1;
  std::thread([&] {
    RaisePriority(gettid());
    before = sched_getscheduler(0) & ~SCHED_RESET_ON_FORK;
    for (const int64_t end = Now() + 500'000'000; Now() < end;) {
    }
    after = sched_getscheduler(0) & ~SCHED_RESET_ON_FORK;
  }).join();
  EXPECT_EQ(before, SCHED_RR);
  EXPECT_EQ(after, SCHED_OTHER);
}

}  // namespace
}  // namespace iplug
