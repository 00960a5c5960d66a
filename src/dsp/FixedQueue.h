#pragma once

#include <array>
#include <cstddef>

namespace zarvine {

// First in, first out, in fixed memory. When it is full the oldest item gives way.
template <typename T, size_t kSize>
class FixedQueue {
  static_assert((kSize & (kSize - 1)) == 0);

 public:
  void Push(const T& item) {
    if (mWrite - mRead == kSize) ++mRead;
    mItems[mWrite++ & (kSize - 1)] = item;
  }
  bool Pop(T& item) {
    if (IsEmpty()) return false;
    item = mItems[mRead++ & (kSize - 1)];
    return true;
  }
  bool IsEmpty() const { return mRead == mWrite; }
  size_t Count() const { return mWrite - mRead; }
  void Clear() { mRead = mWrite = 0; }

 private:
  std::array<T, kSize> mItems{};
  unsigned mRead = 0, mWrite = 0;
};

}  // namespace zarvine
