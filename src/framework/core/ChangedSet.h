#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace iplug {

// Parameters that changed, one bit each: any number of writers, never full, the last value wins.
class ChangedSet {
 public:
  explicit ChangedSet(int params) : mWords(size_t(params + 63) / 64) {}

  void Mark(int param) {
    mWords[size_t(param) / 64].fetch_or(uint64_t(1) << (param % 64), std::memory_order_release);
  }
  template <typename F>
  void TakeAll(F&& use) {  // in ascending order
    for (size_t w = 0; w < mWords.size(); ++w) {
      if (!mWords[w].load(std::memory_order_relaxed)) continue;
      uint64_t bits = mWords[w].exchange(0, std::memory_order_acquire);
      for (; bits; bits &= bits - 1) use(int(w * 64) + __builtin_ctzll(bits));
    }
  }

 private:
  std::vector<std::atomic<uint64_t>> mWords;
};

}  // namespace iplug
