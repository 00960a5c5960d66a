#pragma once

#include <atomic>
#include <cstddef>
#include <cstring>
#include <type_traits>

namespace iplug {

// Fixed ring between one writing and one reading thread; neither ever waits.
// `kSize` is a power of two; all of it can be filled.
template <typename T, size_t kSize>
class SpscRing {
  static_assert((kSize & (kSize - 1)) == 0 && std::is_trivially_copyable_v<T>);

 public:
  // Writer. False when the ring is full: the item is dropped.
  bool Push(const T& item) {
    const size_t write = mWrite.load(std::memory_order_relaxed);
    if (write - mRead.load(std::memory_order_acquire) >= kSize) return false;
    std::memcpy(At(write), &item, sizeof item);
    mWrite.store(write + 1, std::memory_order_release);
    return true;
  }

  // Reader. False when there is nothing.
  bool Pop(T& item) {
    const size_t read = mRead.load(std::memory_order_relaxed);
    if (read == mWrite.load(std::memory_order_acquire)) return false;
    std::memcpy(&item, At(read), sizeof item);
    mRead.store(read + 1, std::memory_order_release);
    return true;
  }

  size_t Count() const {
    return mWrite.load(std::memory_order_acquire) - mRead.load(std::memory_order_acquire);
  }

 private:
  std::byte* At(size_t index) { return mItems + (index & (kSize - 1)) * sizeof(T); }

  std::byte mItems[kSize * sizeof(T)];  // no zeros: large rings take real memory as they fill
  std::atomic<size_t> mWrite{0}, mRead{0};
};

}  // namespace iplug
