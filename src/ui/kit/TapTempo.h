#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <optional>

namespace zarvine {

// Finds the tempo that somebody taps.
class TapTempo {
 public:
  // `at` in ns. Every second tap gives the tempo of all since the last pause, in BPM.
  std::optional<double> Tap(int64_t at) {
    constexpr int64_t kPause = 2'000'000'000;
    constexpr size_t kMost = 8;
    if (!mTaps.empty() && at - mTaps.back() > kPause) mTaps.clear();
    mTaps.push_back(at);
    if (mTaps.size() > kMost) mTaps.pop_front();
    if (mTaps.size() % 2 != 0 || mTaps.back() == mTaps.front()) return std::nullopt;
    return 60e9 * double(mTaps.size() - 1) / double(mTaps.back() - mTaps.front());
  }
  bool FindsMore() const { return mTaps.size() > 2; }  // it found a tempo in the same taps before
  void Clear() { mTaps.clear(); }

 private:
  std::deque<int64_t> mTaps;
};

}  // namespace zarvine
