#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "framework/core/LoopLock.h"

namespace iplug {

// The one loop of the UI thread. It polls file descriptors (the X connection, pipes of child
// processes, its own wake pipe) and runs timers when they are due. It has no thread of its own:
// a program calls Run, a plug-in's host calls Idle, tests call Step: all on the UI thread. Files
// and timers come and go on any thread, as hosts make and delete plug-ins on theirs.
class UiLoop {
 public:
  static UiLoop& Get();

  using Handle = int;  // never 0
  // `readable` also runs when the other end went away; it then reads the end of the file.
  Handle WatchFile(int fd, std::function<void()> readable);
  // Late ticks are not made up for.
  Handle AddTimer(int64_t periodNs, std::function<void()> due);
  void Remove(Handle handle);  // also from inside a callback

  void Step(int64_t timeoutNs);  // waits no longer than that, then runs what is due
  int64_t NextDue() const;       // when the next timer runs; INT64_MAX without one
  void Idle();
  // For a host's own loop: readable as soon as Idle has something to do.
  int Descriptor() const { return mDescriptor; }
  // While it lives, no other thread runs a callback: none meets a plug-in half made or half gone.
  [[nodiscard]] std::unique_lock<LoopLock> Hold() const { return std::unique_lock(mRunning); }
  LoopLock& Lock() { return mRunning; }  // for calls to hosts
  void MoveToThisThread();               // which is the UI thread from now on
  void Run();                            // until Quit, also one that came before
  // Something moves: for half a second timers are on time. While nothing does, nothing is worked on
  // and no file has news, Run and Descriptor let them wait for one another, up to 60 ms.
  void StayAwake();
  void Quit();  // any thread, also a signal handler
  void Wake();  // any thread, also a signal handler: ends a waiting Step

 private:
  UiLoop();
  ~UiLoop();

  // Shared, because a callback may remove any task, itself included, while Step walks them.
  struct Task {
    Handle handle = 0;
    int fd = -1;                   // of a watched file
    int64_t period = 0, next = 0;  // of a timer, ns
    std::function<void()> run;
    bool removed = false;
  };
  using Tasks = std::vector<std::shared_ptr<Task>>;
  Handle Add(Tasks& tasks, Task task);
  void Turn(int64_t waitNs);
  void PlanRest();
  void RestUntil(int64_t time);
  void RunReadable(int64_t timeoutNs);
  void RunDue();
  void SetAlarm();  // while it's held: two threads must not set the alarm in the wrong order

  mutable LoopLock mRunning;
  Tasks mWatches, mTimers;
  Handle mNextHandle = 1;
  int mDescriptor = -1;  // of epoll: watches all the others
  int mAlarm = -1;       // readable when the next timer is due
  int64_t mRestsUntil = 0;
  std::atomic<int64_t> mAwakeUntil{0};
  int mWakePipe[2] = {-1, -1};
  std::atomic<bool> mQuit{false};
};

// True on the thread that runs the loop; until one runs, on the thread that made the first plug-in.
bool IsUiThread();

// While it lives, its thread doesn't count as the UI thread: offline hosts and tests render blocks
// on the thread that also draws, and what a block asks of the editor must wait there too.
class RenderingScope {
 public:
  RenderingScope();
  ~RenderingScope();
  RenderingScope(const RenderingScope&) = delete;
  RenderingScope& operator=(const RenderingScope&) = delete;
};

}  // namespace iplug
