#pragma once

#include <memory>
#include <new>
#include <utility>

#include "dsp/ZeroPages.h"

namespace zarvine {

// Objects side by side, made one by one. None ever moves, and a new one takes nothing from the
// heap: its real memory comes page by page as it is written.
template <typename T>
class PagedRow {
 public:
  explicit PagedRow(int room) : mMemory(sizeof(T) * size_t(room)) {}
  ~PagedRow() { std::destroy(begin(), end()); }
  PagedRow(const PagedRow&) = delete;

  // There must be room.
  template <typename... Arguments>
  T& Add(Arguments&&... arguments) {
    T* made = new (end()) T(std::forward<Arguments>(arguments)...);
    ++mCount;
    return *made;
  }

  // Takes the memory of the first `count` objects, made or not. Any thread but the audio thread.
  void TakeMemory(int count) const { TakePages(mMemory.Data(), sizeof(T) * size_t(count)); }

  int Count() const { return mCount; }
  T& operator[](int i) { return begin()[i]; }
  T* begin() { return static_cast<T*>(mMemory.Data()); }
  T* end() { return begin() + mCount; }

 private:
  ZeroPages mMemory;
  int mCount = 0;
};

}  // namespace zarvine
