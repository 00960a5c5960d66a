#include "framework/core/UiLoop.h"

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <thread>

#include "framework/core/Clock.h"

namespace iplug {

namespace {
std::atomic<std::thread::id> uiThread{};
thread_local int blocksUnderWay = 0;  // on this thread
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
  uiThread = std::this_thread::get_id();
  // Without the pipe (no descriptors left) the loop still runs; a wake then waits for a timer.
  if (pipe2(mWakePipe, O_CLOEXEC | O_NONBLOCK) != 0) mWakePipe[0] = mWakePipe[1] = -1;
}

UiLoop::~UiLoop() {
  for (int end : mWakePipe) {
    if (end >= 0) close(end);
  }
}

UiLoop::Handle UiLoop::Add(Tasks& tasks, Task task) {
  task.handle = mNextHandle++;
  tasks.push_back(std::make_shared<Task>(std::move(task)));
  return tasks.back()->handle;
}

UiLoop::Handle UiLoop::WatchFile(int fd, std::function<void()> readable) {
  return Add(mWatches, {.fd = fd, .run = std::move(readable)});
}

UiLoop::Handle UiLoop::AddTimer(int64_t periodNs, std::function<void()> due) {
  return Add(mTimers, {.period = periodNs, .next = Now() + periodNs, .run = std::move(due)});
}

void UiLoop::Remove(Handle handle) {
  for (Tasks* tasks : {&mWatches, &mTimers}) {
    std::erase_if(*tasks, [handle](const std::shared_ptr<Task>& task) {
      if (task->handle != handle) return false;
      task->removed = true;
      return true;
    });
  }
}

int64_t UiLoop::NextDue() const {
  int64_t next = INT64_MAX;
  for (const auto& timer : mTimers) next = std::min(next, timer->next);
  return next;
}

void UiLoop::Step(int64_t timeoutNs) {
  uiThread.store(std::this_thread::get_id(), std::memory_order_relaxed);
  RunReadable(std::clamp<int64_t>(NextDue() - Now(), 0, std::max<int64_t>(timeoutNs, 0)));
  RunDue();
}

void UiLoop::RunReadable(int64_t timeoutNs) {
  const Tasks watches = mWatches;
  std::vector<pollfd> files;
  files.reserve(watches.size() + 1);
  for (const auto& watch : watches) files.push_back({watch->fd, POLLIN, 0});
  files.push_back({mWakePipe[0], POLLIN, 0});

  const timespec timeout{time_t(timeoutNs / 1'000'000'000), long(timeoutNs % 1'000'000'000)};
  if (ppoll(files.data(), files.size(), &timeout, nullptr) <= 0) return;

  if (files.back().revents) {
    char wakes[64];
    while (read(mWakePipe[0], wakes, sizeof wakes) > 0) {
    }
  }
  for (size_t i = 0; i < watches.size(); ++i) {
    if (files[i].revents && !watches[i]->removed) watches[i]->run();
  }
}

void UiLoop::RunDue() {
  const Tasks timers = mTimers;
  const int64_t now = Now();
  for (const auto& timer : timers) {
    if (timer->removed || timer->next > now) continue;
    timer->next += timer->period;
    if (timer->next <= now) timer->next = now + timer->period;
    timer->run();
  }
}

void UiLoop::Run() {
  while (!mQuit.exchange(false)) Step(INT64_MAX);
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
