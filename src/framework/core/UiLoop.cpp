#include "framework/core/UiLoop.h"

#include <fcntl.h>
#include <sys/epoll.h>
#include <sys/timerfd.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <system_error>
#include <thread>

#include "framework/core/BackgroundWork.h"
#include "framework/core/Clock.h"

namespace iplug {

namespace {
std::atomic<std::thread::id> uiThread{};
// Counts on each thread for itself. In a plug-in module, thread-locals of the usual kind would be
// allocated when the audio thread first uses them.
[[gnu::tls_model("initial-exec")]] thread_local int blocksUnderWay = 0;
}  // namespace

bool IsUiThread() {
  return blocksUnderWay == 0 &&
         uiThread.load(std::memory_order_relaxed) == std::this_thread::get_id();
}

RenderingScope::RenderingScope() { ++blocksUnderWay; }
RenderingScope::~RenderingScope() { --blocksUnderWay; }

UiLoop& UiLoop::Get() {
  static UiLoop loop;
  return loop;
}

UiLoop::UiLoop() {
  MoveToThisThread();
  mDescriptor = epoll_create1(EPOLL_CLOEXEC);
  mAlarm = timerfd_create(CLOCK_MONOTONIC, TFD_CLOEXEC | TFD_NONBLOCK);
  if (mDescriptor < 0 || mAlarm < 0 || pipe2(mWakePipe, O_CLOEXEC | O_NONBLOCK) != 0) {
    throw std::system_error(errno, std::generic_category(), "no descriptors left");
  }
  WatchFile(mAlarm, [] {});  // Step sets it anew
  WatchFile(mWakePipe[0], [this] {
    char wakes[64];
    while (read(mWakePipe[0], wakes, sizeof wakes) > 0) {
    }
  });
}

UiLoop::~UiLoop() {
  for (const int file : {mDescriptor, mAlarm, mWakePipe[0], mWakePipe[1]}) close(file);
}

void UiLoop::MoveToThisThread() {
  uiThread.store(std::this_thread::get_id(), std::memory_order_relaxed);
}

UiLoop::Handle UiLoop::Add(Tasks& tasks, Task task) {
  const auto hold = Hold();
  task.handle = mNextHandle++;
  tasks.push_back(std::make_shared<Task>(std::move(task)));
  return tasks.back()->handle;
}

UiLoop::Handle UiLoop::WatchFile(int fd, std::function<void()> readable) {
  const auto hold = Hold();
  const Handle handle = Add(mWatches, {.fd = fd, .run = std::move(readable)});
  epoll_event event{.events = EPOLLIN, .data = {.u32 = uint32_t(handle)}};
  epoll_ctl(mDescriptor, EPOLL_CTL_ADD, fd, &event);
  return handle;
}

UiLoop::Handle UiLoop::AddTimer(int64_t periodNs, std::function<void()> due) {
  const auto hold = Hold();
  const Handle handle =
      Add(mTimers, {.period = periodNs, .next = Now() + periodNs, .run = std::move(due)});
  SetAlarm();
  return handle;
}

void UiLoop::Remove(Handle handle) {
  const auto hold = Hold();
  for (Tasks* tasks : {&mWatches, &mTimers}) {
    std::erase_if(*tasks, [this, handle](const std::shared_ptr<Task>& task) {
      if (task->handle != handle) return false;
      task->removed = true;
      if (task->fd >= 0) epoll_ctl(mDescriptor, EPOLL_CTL_DEL, task->fd, nullptr);
      return true;
    });
  }
}

int64_t UiLoop::NextDue() const {
  const auto hold = Hold();
  int64_t next = INT64_MAX;
  for (const auto& timer : mTimers) next = std::min(next, timer->next);
  return next;
}

void UiLoop::Step(int64_t timeoutNs) {
  RestUntil(0);
  Turn(std::clamp<int64_t>(NextDue() - Now(), 0, std::max<int64_t>(timeoutNs, 0)));
  RestUntil(0);
}

void UiLoop::Turn(int64_t waitNs) {
  MoveToThisThread();
  RunReadable(waitNs);
  RunDue();
}

void UiLoop::RunReadable(int64_t timeoutNs) {
  // The alarm ends a wait for a timer in time; its milliseconds may be too long.
  constexpr int64_t kMillisecond = 1'000'000, kLongest = 60'000;
  const int64_t wait =
      std::min(timeoutNs / kMillisecond + (timeoutNs % kMillisecond > 0), kLongest);
  std::array<epoll_event, 32> readable;
  const int count = epoll_wait(mDescriptor, readable.data(), int(readable.size()), int(wait));

  const auto hold = Hold();
  for (int i = 0; i < count; ++i) {
    const auto found = std::find_if(mWatches.begin(), mWatches.end(), [&](const auto& watch) {
      return watch->handle == Handle(readable[size_t(i)].data.u32);
    });
    if (found == mWatches.end()) continue;  // removed by one of the others
    const std::shared_ptr<Task> watch = *found;
    if (watch->fd != mAlarm) StayAwake();
    watch->run();
  }
}

void UiLoop::RunDue() {
  const auto hold = Hold();
  const Tasks timers = mTimers;
  const int64_t now = Now();
  for (const auto& timer : timers) {
    if (timer->removed || timer->next > now) continue;
    timer->next += timer->period;
    if (timer->next <= now) timer->next = now + timer->period;
    timer->run();
  }
}

void UiLoop::SetAlarm() {
  const int64_t next = NextDue();
  constexpr int64_t kSecond = 1'000'000'000;
  itimerspec alarm{};  // none
  if (next != INT64_MAX) {
    const int64_t wait = std::max<int64_t>(std::max(next, mRestsUntil) - Now(), 1);
    alarm.it_value = {time_t(wait / kSecond), long(wait % kSecond)};
  }
  timerfd_settime(mAlarm, 0, &alarm, nullptr);
}

// Most of what a window costs in which nothing moves is the waking: frames and ticks each in their
// own time woke it 110 times a second.
void UiLoop::PlanRest() {
  constexpr int64_t kRest = 60'000'000;  // ns
  const int64_t now = Now();
  const bool rests = now >= mAwakeUntil && !BackgroundWork::IsUnderWay();
  RestUntil(rests ? now + kRest : 0);
}

void UiLoop::RestUntil(int64_t time) {
  const auto hold = Hold();
  mRestsUntil = time;
  SetAlarm();
}

void UiLoop::Idle() {
  Turn(0);
  PlanRest();
}

void UiLoop::Run() {
  while (!mQuit.exchange(false)) {
    PlanRest();
    Turn(std::max<int64_t>(std::max(NextDue(), mRestsUntil) - Now(), 0));
  }
}

void UiLoop::StayAwake() {
  constexpr int64_t kAwake = 500'000'000;  // ns
  mAwakeUntil = Now() + kAwake;
}

void UiLoop::Quit() {
  mQuit = true;
  Wake();
}

void UiLoop::Wake() {
  const int savedError = errno;  // a signal handler must not change it
  [[maybe_unused]] const ssize_t written = write(mWakePipe[1], "", 1);
  errno = savedError;
}

}  // namespace iplug
