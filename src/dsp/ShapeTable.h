#pragma once

#include <atomic>
#include <cmath>

namespace zarvine {

constexpr int kShapeTableSteps = 2048;
constexpr int kShapeTableSize = kShapeTableSteps + 1;
constexpr double kShapeCycleEnd =
    1.000000000001;  // positions from 1 to here mean the end of the cycle

// The table's value at x, which wraps; exactly 1 is the end of the cycle, not its start. 0 when x
// is not finite.
double ReadShapeTable(const double* table, double x);

// One cycle of a drawn wave, which one thread writes and the audio thread reads, without any lock.
// The audio thread calls Refresh once per block, in one place, and reads Audio with ReadShapeTable
// as often as it likes.
class ShapeTable {
 public:
  // `valueAt` gives the wave's value at 0..1, both ends included.
  template <typename F>
  void Fill(F&& valueAt) {
    double* table = mTables[mWriter];
    for (int i = 0; i < kShapeTableSize; ++i) {
      const double value = valueAt(double(i) / kShapeTableSteps);
      table[i] = std::isfinite(value) ? value : 0;
    }
    mNewest = mWriter;
    mWriter = mBetween.exchange(mWriter | kFresh, std::memory_order_acq_rel) & ~kFresh;
  }
  const double* Newest() const { return mTables[mNewest]; }  // for the thread that writes

  void Refresh() {
    if (mBetween.load(std::memory_order_relaxed) & kFresh) {
      mAudio = mBetween.exchange(mAudio, std::memory_order_acq_rel) & ~kFresh;
    }
  }
  const double* Audio() const { return mTables[mAudio]; }  // kShapeTableSize values

 private:
  // One table belongs to the writer, one to the audio thread, and one lies between them, to be
  // exchanged for either's own.
  static constexpr int kFresh = 4;  // added to mBetween: the audio thread has not seen it
  double mTables[3][kShapeTableSize];
  std::atomic<int> mBetween{1};
  int mWriter = 0, mNewest = 0, mAudio = 2;
};

}  // namespace zarvine
