#pragma once

#include <atomic>

namespace zarvine {

// While one lives, many parameters are applied at once: each change only stores its value, and
// whoever made the update brings the rest up to date after it.
class BulkUpdate {
 public:
  explicit BulkUpdate(std::atomic<bool>& active)
      : mActive(active), mBefore(active.exchange(true)) {}
  ~BulkUpdate() { mActive = mBefore; }
  BulkUpdate(const BulkUpdate&) = delete;
  BulkUpdate& operator=(const BulkUpdate&) = delete;

 private:
  std::atomic<bool>& mActive;
  const bool mBefore;
};

}  // namespace zarvine
