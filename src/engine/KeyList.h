#pragma once

#include <algorithm>
#include <array>

#include "dsp/Slots.h"

namespace zarvine {

// Up to 128 different keys in a row, without memory of its own.
class KeyList {
 public:
  void Add(int key) {  // to the end; nothing when it is in the list
    if (!Contains(key) && mCount < kKeys) mKeys[mCount++] = key;
  }
  void Remove(int key) { mCount = int(std::remove(begin(), end(), key) - begin()); }
  void Clear() { mCount = 0; }
  void Sort() { std::sort(begin(), end()); }

  bool Contains(int key) const { return std::find(begin(), end(), key) != end(); }
  bool IsEmpty() const { return mCount == 0; }
  int Count() const { return mCount; }
  int operator[](int i) const { return mKeys[i]; }

  int* begin() { return mKeys.data(); }
  int* end() { return mKeys.data() + mCount; }
  const int* begin() const { return mKeys.data(); }
  const int* end() const { return mKeys.data() + mCount; }

 private:
  std::array<int, kKeys> mKeys{};
  int mCount = 0;
};

}  // namespace zarvine
