#include "dsp/SampleSlot.h"

namespace zarvine {

namespace {
std::vector<int> RisingCrossings(const std::vector<float>& data) {
  std::vector<int> frames;
  for (size_t i = 0; i + 1 < data.size(); ++i)
    if (data[i] <= 0 && data[i + 1] > 0) frames.push_back(int(i));
  return frames;
}
}  // namespace

SampleBuffer::SampleBuffer(std::vector<float> frames, double rate)
    : data(std::move(frames)), sampleRate(rate), risingCrossings(RisingCrossings(data)) {}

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
