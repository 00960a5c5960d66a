#include "framework/core/BackgroundWork.h"

#include <chrono>
#include <condition_variable>
#include <future>
#include <list>
#include <mutex>
#include <thread>
#include <utility>

namespace iplug {

namespace {
constexpr std::chrono::seconds kPatience{2};  // of a process that ends
}

void FinishBeforeExit(std::function<void()> work) {
  static std::mutex lock;
  static std::list<std::future<void>> works;  // waits for all of them at its end
  const std::lock_guard hold(lock);
  works.remove_if([](const std::future<void>& other) {
    return other.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
  });
  works.push_back(std::async(std::launch::async, std::move(work)));
}

void RunUnattended(std::function<void()> work) {
  struct Running {
    std::mutex mutex;
    std::condition_variable hasEnded;
    int count = 0;
  };
  static Running& running = *new Running;  // its threads may outlive all that is static
  static const struct Farewell {
    ~Farewell() {
      std::unique_lock lock(running.mutex);
      running.hasEnded.wait_for(lock, kPatience, [] { return running.count == 0; });
    }
  } farewell;
  const std::lock_guard lock(running.mutex);
  std::thread([work = std::move(work)]() mutable {
    std::exchange(work, nullptr)();
    const std::lock_guard hold(running.mutex);
    --running.count;
    running.hasEnded.notify_all();
  }).detach();
  ++running.count;
}

}  // namespace iplug
