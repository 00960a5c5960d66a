#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

#include "dsp/ZeroPages.h"

namespace zarvine {

// The past of a signal, in a ring whose size is a power of two. Memory is taken as it is first
// written, and clearing costs no more than was written since the last time: the lines of pedals
// that never play cost nothing.
class DelayLine {
 public:
  // Holds delays below `slots` samples, and is silent afterwards.
  void Allocate(int slots) {
    const int size = int(std::bit_ceil(unsigned(slots)));
    if (size == Slots()) return Clear();
    mPages = ZeroPages(size_t(size) * sizeof(double));
    mRing = static_cast<double*>(mPages.Data());
    mMask = size - 1;
    mWritten = 0;
  }
  void Clear() {
    std::fill_n(mRing, std::min<int64_t>(mWritten, Slots()), 0.0);
    mWritten = 0;
  }
  void Touch() { mPages.Touch(); }
  int Slots() const { return mMask + 1; }

  void Write(double x) { mRing[mWritten++ & mMask] = x; }

  // Between two samples by a straight line. A delay of 1, the least, is the sample written last.
  double Read(double delay) const {
    const double place =
        double((mWritten & mMask) + Slots()) - std::clamp(delay, 1.0, double(mMask));
    const int slot = int(place);
    const double a = mRing[slot & mMask], b = mRing[(slot + 1) & mMask];
    return a + (b - a) * (place - slot);
  }

  // The same for several frames at once, all before any of them is written: the delay must be
  // longer than `count`.
  void Read(double delay, double* out, int count) const {
    const double place =
        double((mWritten & mMask) + Slots()) - std::clamp(delay, 1.0, double(mMask));
    const double fraction = place - int(place);
    for (int done = 0, slot = int(place) & mMask; done < count;) {
      const double* const past = mRing + slot;
      const int whole = std::min(count - done, mMask - slot);  // up to the ring's end
      for (int i = 0; i < whole; ++i) out[done + i] = past[i] + (past[i + 1] - past[i]) * fraction;
      done += whole;
      if (done < count) out[done++] = past[whole] + (mRing[0] - past[whole]) * fraction;
      slot = 0;
    }
  }
  void Write(const double* in, int count) {
    const int slot = int(mWritten & mMask), whole = std::min(count, Slots() - slot);
    std::copy_n(in, whole, mRing + slot);
    std::copy_n(in + whole, count - whole, mRing);
    mWritten += count;
  }

 private:
  ZeroPages mPages;
  double* mRing = nullptr;
  int mMask = -1;
  int64_t mWritten = 0;
};

}  // namespace zarvine
