#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <thread>
#include <vector>

namespace iplug {

// The one loop of the UI thread. It polls file descriptors (the X connection, pipes of child
// processes, its own wake pipe) and runs timers when they are due. It has no thread of its own:
// a program calls Run, a plug-in's host calls Idle, tests call Step.
class UiLoop {
 public:
  static UiLoop& Get();

  using Handle = int;
  Handle WatchFile(int fd, std::function<void()> readable);
  // Late ticks are not made up for.
  Handle AddTimer(int64_t periodNs, std::function<void()> due);
  void Remove(Handle handle);  // also from inside a callback

  void Step(int64_t timeoutNs);  // waits at most so long, then runs what is due
  void Idle() { Step(0); }
  void Run();   // until Quit
  void Quit();  // any thread, also a signal handler
  void Wake();  // any thread: ends a waiting Step

 private:
  UiLoop();
  ~UiLoop();
  struct Watch {
    Handle handle;
    int fd;
    std::function<void()> readable;
  };
  struct Timer {
    Handle handle;
    int64_t period, next;
    std::function<void()> due;
  };
  std::vector<Watch> mWatches;
  std::vector<Timer> mTimers;
  Handle mNextHandle = 1;
  int mWakePipe[2] = {-1, -1};
  std::atomic<bool> mQuit{false};
};

// True on the thread that runs the loop; until one runs, on the thread that made the first plug-in.
bool IsUiThread();

}  // namespace iplug
