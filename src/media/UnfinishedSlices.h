#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "media/OscillatorMedia.h"
#include "media/SliceWorker.h"

namespace zarvine {

// The slices that are being written. They go on when their window closes, and are finished among
// the user's samples even when the instrument has gone. UI thread.
class UnfinishedSlices {
 public:
  struct Slice {
    std::shared_ptr<SliceWorker> worker;
    int oscillator = 0;                            // that will play it
    std::shared_ptr<const OscillatorMedia> media;  // its own until then
    SliceResult result = {};
  };

  ~UnfinishedSlices();

  void Add(Slice slice) { mSlices.push_back(std::move(slice)); }
  void Remove(const std::shared_ptr<SliceWorker>& worker);  // whose owner sees to it
  void Clear() { mSlices.clear(); }                         // those without an owner leave no file
  bool IsEmpty() const { return mSlices.empty(); }
  std::optional<Slice> TakeFinished();  // one that has no other owner any more

 private:
  std::vector<Slice> mSlices;
};

}  // namespace zarvine
