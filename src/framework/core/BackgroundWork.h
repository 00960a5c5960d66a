#pragma once

#include <atomic>
#include <functional>

namespace iplug {

// Lives as long as another thread works on something that the UI thread waits for. Tools and tests
// whose clock stands still let it finish before they go on. Any thread.
class BackgroundWork {
 public:
  BackgroundWork() { ++count; }
  ~BackgroundWork() { --count; }
  BackgroundWork(const BackgroundWork&) = delete;
  BackgroundWork& operator=(const BackgroundWork&) = delete;

  static bool IsUnderWay() { return count > 0; }

 private:
  static inline std::atomic<int> count{0};
};

// Runs on a thread that outlives whoever started it. The process ends after that, so it has to end
// by itself.
void FinishBeforeExit(std::function<void()> work);

// Runs on a thread for which nobody waits, since it may never end. It has to own all that it uses;
// a module with such a thread must not be unloaded. The process gives it a moment when it ends.
void RunUnattended(std::function<void()> work);

}  // namespace iplug
