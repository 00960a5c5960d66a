#include "framework/core/BackgroundWork.h"

#include <chrono>
#include <future>
#include <list>
#include <mutex>
#include <utility>

namespace iplug {

void FinishBeforeExit(std::function<void()> work) {
  static std::mutex lock;
  static std::list<std::future<void>> works;  // waits for all of them at its end
  const std::lock_guard hold(lock);
  works.remove_if([](const std::future<void>& other) {
    return other.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
  });
  works.push_back(std::async(std::launch::async, std::move(work)));
}

}  // namespace iplug
