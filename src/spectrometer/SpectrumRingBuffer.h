#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>

namespace zarvine {

// Carries the master output to the spectrometer: the audio thread writes, the analysis thread
// reads, nobody waits. Frames count from the first one ever written. Takes nothing while inactive,
// and what lies before the last activation is never handed out.
class SpectrumRingBuffer {
 public:
  static constexpr uint64_t kFrames = 32768;

  void Write(double** channels, int channelCount, int frames);  // audio thread

  void Activate();  // UI thread, both
  void Deactivate();
  bool IsActive() const { return mActive; }

  // Analysis thread. The newest frames before `end`, the last one in the last place; zeros in front
  // where there are fewer.
  void ReadLatest(float* mono, size_t count, uint64_t end) const;
  float PeakSince(uint64_t from, uint64_t to) const;
  uint64_t FramesWritten() const { return mWritten; }

 private:
  uint64_t OldestReadable(uint64_t written) const;

  std::array<std::atomic<float>, kFrames> mMono{}, mPeak{};
  std::atomic<uint64_t> mWritten{0}, mReadableStart{0};
  std::atomic<int64_t> mGeneration{0};  // counts activations and deactivations
  std::atomic<bool> mActive{false};
};

}  // namespace zarvine
