#include "framework/shell/RealtimePriority.h"

#include <gtest/gtest.h>
#include <sched.h>
#include <sys/syscall.h>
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
    syscall(SYS_setresuid, 65534, 65534, 65534);  // this thread alone: most users may do less
    for (const int64_t end = Now() + 500'000'000; Now() < end;) {
    }
    after = sched_getscheduler(0) & ~SCHED_RESET_ON_FORK;
  }).join();
  EXPECT_EQ(before, SCHED_RR);
  EXPECT_EQ(after, SCHED_OTHER);
}

}  // namespace
}  // namespace iplug
