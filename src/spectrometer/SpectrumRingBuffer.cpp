/*
 * Mixes the first two channels down to one mono sample and one peak per frame and keeps the newest
 * 32768 frames in atomics, so that neither side takes a lock. Write fills the slots first and then
 * moves mWritten on with release order; the readers load it with acquire order, so the samples
 * behind the count they get are visible to them. ReadLatest and PeakSince compare mGeneration
 * before and after copying and give silence if the buffer was switched meanwhile.
 */
#include "spectrometer/SpectrumRingBuffer.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

void SpectrumRingBuffer::Write(double** channels, int channelCount, int frames) {
  if (frames <= 0 || !mActive) return;
  const int64_t generation = mGeneration;
  const uint64_t start = mWritten.load(std::memory_order_relaxed);
  const double* left = channels && channelCount > 0 ? channels[0] : nullptr;
  const double* right = left && channelCount > 1 && channels[1] ? channels[1] : left;
  const auto finite = [](float value) { return std::isfinite(value) ? value : 0.0f; };
  for (int i = 0; i < frames; ++i) {
    float mono = 0, peak = 0;
    if (left) {
      mono = finite(float(left[i] + right[i]) * 0.5f);
      const float a = std::abs(float(left[i])), b = std::abs(float(right[i]));
      // A NaN or an infinity differs from what finite() makes of it, so one bad channel sets the
      // whole frame's peak to 0.
      peak = finite(a) == a && finite(b) == b ? std::max(a, b) : 0;
    }
    const size_t slot = (start + uint64_t(i)) % kFrames;
    mMono[slot].store(mono, std::memory_order_relaxed);
    mPeak[slot].store(peak, std::memory_order_relaxed);
  }
  // After a restart meanwhile the next block takes these places.
  if (mActive && mGeneration == generation) {
    mWritten.store(start + uint64_t(frames), std::memory_order_release);
  }
}

void SpectrumRingBuffer::Activate() {
  if (mActive) return;
  ++mGeneration;
  // Stored before mActive, so that a reader that finds the buffer active has the new start too.
  mReadableStart = mWritten.load();
  mActive = true;
}

void SpectrumRingBuffer::Deactivate() {
  if (!mActive) return;
  mActive = false;
  ++mGeneration;
}

uint64_t SpectrumRingBuffer::OldestReadable(uint64_t written) const {
  // With 40000 frames written, those before 40000 - 32768 = 7232 are overwritten. Up to 32768 the
  // unsigned difference would wrap, hence the 0.
  return std::max(mReadableStart.load(), written > kFrames ? written - kFrames : 0);
}

void SpectrumRingBuffer::ReadLatest(float* mono, size_t count, uint64_t end) const {
  if (!mono || count == 0) return;
  std::fill_n(mono, count, 0.0f);
  if (!mActive) return;
  const int64_t generation = mGeneration;
  const uint64_t written = mWritten.load(std::memory_order_acquire);
  const uint64_t oldest = OldestReadable(written), last = std::min(written, end);
  if (oldest >= last) return;
  const size_t copied = size_t(std::min<uint64_t>(count, last - oldest));
  for (size_t i = 0; i < copied; ++i) {
    // Right-aligned: with a count of 1024 and 300 readable frames, places 0 to 723 stay zero and
    // 724 to 1023 are filled.
    mono[count - copied + i] = mMono[(last - copied + i) % kFrames].load(std::memory_order_relaxed);
  }
  if (!mActive || mGeneration != generation) std::fill_n(mono, count, 0.0f);
}

float SpectrumRingBuffer::PeakSince(uint64_t from, uint64_t to) const {
  if (!mActive) return 0;
  const int64_t generation = mGeneration;
  const uint64_t written = mWritten.load(std::memory_order_acquire);
  float peak = 0;
  for (uint64_t n = std::max(from, OldestReadable(written)); n < std::min(written, to); ++n) {
    peak = std::max(peak, mPeak[n % kFrames].load(std::memory_order_relaxed));
  }
  return mActive && mGeneration == generation ? peak : 0;
}

}  // namespace zarvine
