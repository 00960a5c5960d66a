#include "plugin/AudioFifo.h"

#include <algorithm>
#include <mutex>
#include <tuple>

namespace zarvine {

namespace {
constexpr size_t kMostDrained = 32768;
}

void AudioFifo::Resize(size_t frames) {
  std::vector<Frame> fresh(frames);
  std::unique_lock lock(mSizeLock);
  mFrames.swap(fresh);
  mWritten = mWriting = mOldest = mRead = 0;
}

void AudioFifo::Clear() {
  std::unique_lock lock(mSizeLock);
  mOldest = mWritten.load();
}

// ---- Writing

template <typename F>
void AudioFifo::Write(int frames, size_t keep, F&& frameAt) {
  const uint64_t start = mWritten.load(std::memory_order_relaxed);
  const uint64_t end = start + uint64_t(std::max(frames, 0));
  mWriting.store(end, std::memory_order_release);
  for (uint64_t n = start; n < end; ++n) {
    const auto [left, right, marker] = frameAt(int(n - start));
    Frame& frame = mFrames[n % mFrames.size()];
    frame.left.store(float(left), std::memory_order_release);
    frame.right.store(float(right), std::memory_order_release);
    frame.marker.store(marker, std::memory_order_release);
  }
  if (end > keep) mOldest = std::max(mOldest.load(), end - keep);
  mWritten.store(end, std::memory_order_release);
}

void AudioFifo::Push(const float* left, const float* right, int frames, size_t keep) {
  std::shared_lock lock(mSizeLock, std::try_to_lock);
  if (!lock.owns_lock() || mFrames.empty()) return;
  Write(frames, std::min(keep, mFrames.size()), [&](int i) {
    const float l = left ? left[i] : 0;
    return std::tuple(l, right ? right[i] : l, -1.0f);
  });
}

bool AudioFifo::PushBlock(const double* left, const double* right, int frames, float from, float to,
                          bool ramp) {
  std::shared_lock lock(mSizeLock, std::try_to_lock);
  if (!lock.owns_lock() || mFrames.empty()) return false;
  const auto isPosition = [](float value) { return value >= 0 && value <= 1; };
  const bool moves = ramp && isPosition(from) && isPosition(to) && frames > 1;
  Write(frames, mFrames.size(), [&](int i) {
    const double l = left ? left[i] : 0;
    const float marker = moves            ? from + (to - from) * float(i) / float(frames - 1)
                         : isPosition(to) ? to
                                          : from;
    return std::tuple(l, right ? right[i] : l, marker);
  });
  return true;
}

// ---- Reading

// Calls use (i, frame) for up to `most` frames. What the writer overtook meanwhile is skipped.
template <typename F>
size_t AudioFifo::Read(size_t most, F&& use) {
  if (mFrames.empty()) return 0;
  const uint64_t written = mWritten.load(std::memory_order_acquire);
  const auto oldestWhole = [&] {
    const uint64_t writing = mWriting.load(std::memory_order_acquire);
    return std::max(mOldest.load(), writing > mFrames.size() ? writing - mFrames.size() : 0);
  };
  uint64_t at = std::max(mRead.load(std::memory_order_relaxed), oldestWhole());
  size_t count = 0;
  for (; count < most && at < written; ++at) {
    const Frame& frame = mFrames[at % mFrames.size()];
    const float left = frame.left.load(std::memory_order_acquire);
    const float right = frame.right.load(std::memory_order_acquire);
    const float marker = frame.marker.load(std::memory_order_acquire);
    if (at < oldestWhole()) continue;
    use(count++, left, right, marker);
  }
  mRead.store(std::max(at, mRead.load(std::memory_order_relaxed)), std::memory_order_relaxed);
  return count;
}

void AudioFifo::PopStereo(float* left, float* right, int frames) {
  std::shared_lock lock(mSizeLock, std::try_to_lock);
  size_t count = 0;
  if (lock.owns_lock()) {
    count = Read(size_t(std::max(frames, 0)), [&](size_t i, float l, float r, float) {
      left[i] = l;
      right[i] = r;
    });
  }
  for (size_t i = count; i < size_t(std::max(frames, 0)); ++i) left[i] = right[i] = 0;
}

size_t AudioFifo::Drain(std::vector<float>& interleaved, std::vector<float>* markers) {
  std::shared_lock lock(mSizeLock);
  interleaved.clear();
  if (markers) markers->clear();
  return Read(kMostDrained, [&](size_t, float left, float right, float marker) {
    interleaved.push_back(left);
    interleaved.push_back(right);
    if (markers) markers->push_back(marker);
  });
}

}  // namespace zarvine
