/*
 * Drives the one UiLoop of the process by hand: IdleAt sets a clock that lies in the fixture and
 * lets the loop do what is due, so most timers need no waiting. The descriptor is polled in real
 * time instead, as a host would do it. As the loop outlives each test, timers and watches are
 * removed before a test ends, and two tests begin with Idle to use up a wake that may be left.
 */
#include "framework/core/UiLoop.h"

#include <gtest/gtest.h>
#include <poll.h>
#include <unistd.h>

#include <chrono>
#include <thread>

#include "framework/core/Clock.h"

namespace iplug {
namespace {

class UiLoopTest : public testing::Test {
 protected:
  void SetUp() override { SetClockSource(&mSource); }
  // The source is a member and dies with the fixture, so nothing may go on pointing at it.
  void TearDown() override { SetClockSource(nullptr); }
  void IdleAt(int64_t time) {
    mTime = time;
    loop.Idle();
  }

  // As a host's loop waits for it.
  bool HasWorkWithin(int milliseconds) const {
    pollfd work{loop.Descriptor(), POLLIN, 0};
    return poll(&work, 1, milliseconds) == 1;
  }

  UiLoop& loop = UiLoop::Get();
  int64_t mTime = 0;
  const ClockSource mSource = {[](void* time) { return *static_cast<int64_t*>(time); },
                               [](void* time) { return *static_cast<int64_t*>(time); }, &mTime};
};

TEST_F(UiLoopTest, TimersKeepTheirPaceAndLateTicksAreNotMadeUpFor) {
  int ticks = 0;
  const auto timer = loop.AddTimer(20, [&] { ++ticks; });
  for (int64_t time : {19, 20, 25, 41, 59}) IdleAt(time);
  EXPECT_EQ(ticks, 2);
  IdleAt(200);  // seven periods late
  IdleAt(201);
  EXPECT_EQ(ticks, 3);
  loop.Remove(timer);
  IdleAt(1000);
  EXPECT_EQ(ticks, 3);
}

TEST_F(UiLoopTest, ACallbackMayRemoveItselfAndOthers) {
  UiLoop::Handle first = 0, second = 0;
  int runs = 0;
  // Both timers are due at 10. The first removes the second before its turn and still reads its
  // own captures after removing itself, so the loop has to keep a running callback alive.
  first = loop.AddTimer(10, [&] {
    ++runs;
    loop.Remove(first);
    loop.Remove(second);
  });
  second = loop.AddTimer(10, [&] { ++runs; });
  IdleAt(10);
  IdleAt(20);
  EXPECT_EQ(runs, 1);
}

TEST_F(UiLoopTest, ReadsWatchedFilesAndEndsWaitsWhenWoken) {
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  char read = 0;
  const auto watch = loop.WatchFile(ends[0], [&] { EXPECT_EQ(::read(ends[0], &read, 1), 1); });
  loop.Idle();
  EXPECT_EQ(read, 0);
  ASSERT_EQ(write(ends[1], "x", 1), 1);
  loop.Step(INT64_MAX);
  EXPECT_EQ(read, 'x');

  // The thread has ended before Step begins, so the wake must be remembered; if it were lost, Step
  // would go on waiting.
  std::thread([&] { loop.Wake(); }).join();
  loop.Step(INT64_MAX);
  std::thread([&] { loop.Quit(); }).join();
  loop.Run();  // a Quit that came before ends it at once

  // Removed while the descriptor is still open, since a closed number may be given to another
  // file.
  loop.Remove(watch);
  close(ends[0]);
  close(ends[1]);
}

TEST_F(UiLoopTest, OneDescriptorTellsThatThereIsWork) {
  constexpr int64_t kPeriod = 5'000'000;
  int ticks = 0;
  loop.Idle();  // a wake may be left
  const auto timer = loop.AddTimer(kPeriod, [&] { ++ticks; });
  EXPECT_FALSE(HasWorkWithin(0));
  // The fixture's clock stands still here, yet the descriptor becomes readable, as its wait runs
  // in real time.
  EXPECT_TRUE(HasWorkWithin(10'000));
  IdleAt(kPeriod);
  EXPECT_EQ(ticks, 1);
  EXPECT_TRUE(HasWorkWithin(10'000)) << "the next one";
  loop.Remove(timer);
  IdleAt(kPeriod);
  EXPECT_FALSE(HasWorkWithin(20));
  loop.Wake();
  EXPECT_TRUE(HasWorkWithin(0));
  IdleAt(kPeriod);
  EXPECT_FALSE(HasWorkWithin(0));
}

TEST_F(UiLoopTest, WhileNothingMovesAHostIsSeldomWoken) {
  loop.Idle();  // a wake may be left
  const auto timer = loop.AddTimer(1'000'000, [] {});
  IdleAt(int64_t(1) << 60);  // long after whatever moved
  const auto start = std::chrono::steady_clock::now();
  EXPECT_TRUE(HasWorkWithin(10'000));
  EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(50));
  loop.Remove(timer);
}

// A host may run the loop inside a call, and the user goes on meanwhile.
TEST_F(UiLoopTest, HostsHearInTheOrderInWhichThingsHappened) {
  std::string heard;
  const auto tell = [&](
                        char what, const std::function<void()>& then = [] {}) {
    loop.Lock().WhenFree([&heard, what, then] {
      heard += what;
      then();
    });
  };
  {
    const auto hold = loop.Hold();
    // 3 is told while 2 is waiting and so goes behind it; 4, told by 2, goes behind 3.
    tell('1', [&] {
      const auto again = loop.Hold();
      tell('3');
    });
    tell('2', [&] { tell('4'); });
    EXPECT_EQ(heard, "");
  }
  EXPECT_EQ(heard, "1234");
}

TEST_F(UiLoopTest, TasksOfOtherThreadsComeAndGoWhileItRuns) {
  std::atomic<bool> isHalfMade{false}, done{false};
  std::atomic<int> runs{0};
  std::thread host([&] {
    // Goes on past 2000 rounds until the timer has run 10 times, so that the check inside it is
    // known to have been made.
    for (int i = 0; i < 2000 || runs < 10; ++i) {
      auto hold = loop.Hold();
      // While this thread holds the loop, Idle on the other one must not call the timer, or the
      // callback would find things half made.
      isHalfMade = true;
      const auto timer = loop.AddTimer(0, [&] {
        EXPECT_FALSE(isHalfMade);
        ++runs;
      });
      isHalfMade = false;
      hold.unlock();
      std::this_thread::yield();
      loop.Remove(timer);
    }
    done = true;
  });
  while (!done) {
    loop.Idle();
    std::this_thread::yield();
  }
  host.join();
}

}  // namespace
}  // namespace iplug
