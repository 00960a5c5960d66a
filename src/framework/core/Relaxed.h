#pragma once

#include <atomic>

namespace iplug {

// A value that the editor and the audio thread share, used like a plain one. Each access is a
// single relaxed atomic; nothing else is ordered by it. Copies take the value.
template <typename T>
class Relaxed {
 public:
  Relaxed(T value = T()) : mValue(value) {}
  Relaxed(const Relaxed& other) : mValue(T(other)) {}
  Relaxed& operator=(const Relaxed& other) { return *this = T(other); }
  Relaxed& operator=(T value) {
    mValue.store(value, std::memory_order_relaxed);
    return *this;
  }
  operator T() const { return mValue.load(std::memory_order_relaxed); }

 private:
  std::atomic<T> mValue;
  static_assert(std::atomic<T>::is_always_lock_free);
};

}  // namespace iplug
