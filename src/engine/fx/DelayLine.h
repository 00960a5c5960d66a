#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>

#include "dsp/HotLoops.h"
#include "dsp/ReferenceRate.h"
#include "dsp/ZeroPages.h"

namespace zarvine {

// The delay, in samples, that sounds like one of `samples` at the reference rate. What is read
// between two samples loses treble, with every echo anew: so it lies where it loses as much.
inline double DelayAtRate(double samples, double sampleRate) {
  if (sampleRate == kReferenceRate) return samples;
  // `part` of the way from one to the next leaves 1 - 2 * part * (1 - part) * steepness of a tone's
  // power.
  const auto steepness = [](double rate) { return 1 - std::cos(2 * M_PI * 15000 / rate); };
  const double between = samples - std::floor(samples);
  const double product =
      between * (1 - between) * steepness(kReferenceRate) / steepness(sampleRate);
  const double least = (1 - std::sqrt(std::max(0.0, 1 - 4 * product))) / 2;
  const double part = between < 0.5 ? least : 1 - least;
  return std::round(samples * sampleRate / kReferenceRate - part) + part;
}

// The past of a signal, in a ring whose size is a power of two. Memory is taken as it is first
// written, and clearing costs no more than was written since the last time: the lines of pedals
// that never play cost nothing.
class DelayLine {
 public:
  // Holds delays below `slots` samples, and is silent afterwards.
  void Allocate(int slots) {
    const int size = int(std::bit_ceil(unsigned(slots)));
    if (size == Slots()) return Clear();
    mPages = ZeroPages(size_t(size + 1) * sizeof(double));
    mRing = static_cast<double*>(mPages.Data());
    mMask = size - 1;
    mWritten = 0;
  }
  void Clear() {
    std::fill_n(mRing, std::min<int64_t>(mWritten, Slots()), 0.0);
    mWritten = 0;
  }
  bool IsEmpty() const { return mWritten == 0; }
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
  // The same for up to kMostReads delays between 1 and the line's length, each counted from what
  // was written last. Only the middle loop has to go sample by sample.
  static constexpr int kMostReads = 64;
  ZARVINE_KERNEL void Read(const double* delays, double* __restrict out, int count) const {
    const double end = double((mWritten & mMask) + Slots());
    int slots[kMostReads];
    double fractions[kMostReads], pairs[kMostReads][2];
    for (int i = 0; i < count; ++i) {
      const double place = end - delays[i];
      slots[i] = int(place);
      fractions[i] = place - slots[i];
    }
    mRing[Slots()] = mRing[0];
    for (int i = 0; i < count; ++i) std::copy_n(mRing + (slots[i] & mMask), 2, pairs[i]);
    for (int i = 0; i < count; ++i) {
      out[i] = pairs[i][0] + (pairs[i][1] - pairs[i][0]) * fractions[i];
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
  double* mRing = nullptr;  // its first slot may stand behind its end once more
  int mMask = -1;
  int64_t mWritten = 0;
};

}  // namespace zarvine
