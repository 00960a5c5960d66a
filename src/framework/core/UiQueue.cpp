#include "framework/core/UiQueue.h"

#include <utility>

namespace iplug {

void UiQueue::Post(std::function<void()> function) {
  std::lock_guard lock(mMutex);
  mWaiting.push_back(std::move(function));
}

void UiQueue::RunAll() {
  std::vector<std::function<void()>> functions;
  {
    std::lock_guard lock(mMutex);
    functions.swap(mWaiting);
  }
  for (const auto& function : functions) function();
}

}  // namespace iplug
