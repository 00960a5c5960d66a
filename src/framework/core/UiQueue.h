#pragma once

#include <functional>
#include <mutex>
#include <vector>

namespace iplug {

// Functions that other threads want run on the UI thread. Workers hold a weak_ptr to the queue,
// never the plug-in itself: what was posted is dropped with the queue.
class UiQueue {
 public:
  void Post(std::function<void()> function);  // any thread
  void RunAll();                              // UI thread; what is posted meanwhile waits

 private:
  std::mutex mMutex;
  std::vector<std::function<void()>> mWaiting;
};

}  // namespace iplug
