#include "dsp/SampleSlot.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

namespace {
std::vector<int> RisingCrossings(const std::vector<float>& data) {
  std::vector<int> frames;
  for (size_t i = 0; i + 1 < data.size(); ++i)
    if (data[i] <= 0 && data[i + 1] > 0) frames.push_back(int(i));
  return frames;
}

// Whether a sound is in full swing at its end, or at its start: it would click there.
bool BreaksOff(const std::vector<float>& data, bool atEnd) {
  constexpr float kHeard = 1e-3f;
  const size_t count = std::min<size_t>(data.size(), 8);
  const float* const frames = data.data() + (atEnd ? data.size() - count : 0);
  return std::any_of(frames, frames + count, [](float x) { return std::abs(x) > kHeard; });
}
}  // namespace

SampleBuffer::SampleBuffer(std::vector<float> frames, double rate,
                           std::shared_ptr<const WaveformPeaks> drawn)
    : data(std::move(frames)),
      sampleRate(rate),
      risingCrossings(RisingCrossings(data)),
      copies(data),
      peaks(std::move(drawn)),
      startsInSwing(BreaksOff(data, false)),
      endsInSwing(BreaksOff(data, true)) {}

void SampleSlot::Set(std::shared_ptr<const SampleBuffer> sample) {
  const std::lock_guard lock(mMutex);
  if (sample) mKept.push_back(sample);
  mShared = std::move(sample);
  mNewest = mShared.get();
  ++mGeneration;
}

std::shared_ptr<const SampleBuffer> SampleSlot::Get() const {
  const std::lock_guard lock(mMutex);
  return mShared;
}

void SampleSlot::FreeUnused() {
  const std::lock_guard lock(mMutex);
  std::erase_if(mKept,
                [&](const auto& sample) { return sample != mShared && sample.get() != mPlaying; });
}

void SampleSlot::TakeNewest() {
  const int generation = mGeneration;
  if (generation == mTaken) return;
  // What is still the newest after it was marked as playing can't have been freed before.
  const SampleBuffer* newest;
  do {
    newest = mNewest;
    mPlaying = newest;
  } while (newest != mNewest);
  mTaken = generation;
}

}  // namespace zarvine
