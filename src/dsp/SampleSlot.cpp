#include "dsp/SampleSlot.h"

namespace zarvine {

void SampleSlot::Set(std::shared_ptr<const SampleBuffer> sample) {
  const std::lock_guard lock(mMutex);
  if (sample) mKept.push_back(sample);
  mNewest.store(std::move(sample));
  mGeneration.fetch_add(1);
}

std::shared_ptr<const SampleBuffer> SampleSlot::Get() const { return mNewest.load(); }

void SampleSlot::FreeUnused() {
  const std::lock_guard lock(mMutex);
  std::erase_if(mKept, [](const auto& sample) { return sample.use_count() == 1; });
}

void SampleSlot::TakeNewest() {
  const int generation = mGeneration.load();
  if (generation == mTaken) return;
  mCurrent = mNewest.load();
  mTaken = generation;
}

}  // namespace zarvine
