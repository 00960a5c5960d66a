#pragma once

#include <array>
#include <atomic>
#include <cstddef>

namespace iplug {

// Fixed ring between one writing and one reading thread; neither ever waits.
// `kSize` is a power of two; all of it can be filled.
template <typename T, size_t kSize>
class SpscRing {
  static_assert((kSize & (kSize - 1)) == 0);

 public:
  // Writer. False when the ring is full: the item is dropped.
  bool Push(const T& item) {
    const size_t write = mWrite.load(std::memory_order_relaxed);
    if (write - mRead.load(std::memory_order_acquire) >= kSize) return false;
    mItems[write & (kSize - 1)] = item;
    mWrite.store(write + 1, std::memory_order_release);
    return true;
  }

  // Reader. False when there is nothing.
  bool Pop(T& item) {
    const size_t read = mRead.load(std::memory_order_relaxed);
    if (read == mWrite.load(std::memory_order_acquire)) return false;
    item = mItems[read & (kSize - 1)];
    mRead.store(read + 1, std::memory_order_release);
    return true;
  }

  size_t Count() const {
    return mWrite.load(std::memory_order_acquire) - mRead.load(std::memory_order_acquire);
  }

 private:
  std::array<T, kSize> mItems{};
  std::atomic<size_t> mWrite{0}, mRead{0};
};

}  // namespace iplug
