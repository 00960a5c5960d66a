#include "media/UnfinishedSlices.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

namespace zarvine {

UnfinishedSlices::~UnfinishedSlices() {
  for (Slice& slice : mSlices) {
    iplug::FinishBeforeExit([worker = std::move(slice.worker)] {
      while (!worker->TakeResult()) std::this_thread::sleep_for(std::chrono::milliseconds(20));
    });
  }
}

void UnfinishedSlices::Remove(const std::shared_ptr<SliceWorker>& worker) {
  std::erase_if(mSlices, [&](const Slice& slice) { return slice.worker == worker; });
}

std::optional<UnfinishedSlices::Slice> UnfinishedSlices::TakeFinished() {
  for (auto slice = mSlices.begin(); slice != mSlices.end(); ++slice) {
    if (slice->worker.use_count() > 1) continue;
    auto result = slice->worker->TakeResult();
    if (!result) continue;
    Slice finished = std::move(*slice);
    finished.result = std::move(*result);
    mSlices.erase(slice);
    return finished;
  }
  return std::nullopt;
}

}  // namespace zarvine
