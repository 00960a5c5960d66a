#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <shared_mutex>
#include <vector>

namespace zarvine {

// Carries sound between the audio thread and one other thread: stereo frames, each with a marker
// that travels beside it (-1 none). One thread writes, one reads and neither waits; a full ring
// overwrites its oldest frames. Idle, with silence to read, until it has a size.
class AudioFifo {
 public:
  // Not the audio thread. Both drop what is buffered.
  void Resize(size_t frames);
  void Clear();

  // ---- The writing thread
  // `right` null: as left; both null: silence. At most `keep` frames stay buffered.
  void Push(const float* left, const float* right, int frames, size_t keep);
  // The marker is `to` where that lies within 0..1, else `from`; with `ramp` it moves between them.
  // False when nothing was written: the ring is idle or being resized.
  bool PushBlock(const double* left, const double* right, int frames, float from, float to,
                 bool ramp);

  // ---- The reading thread
  void PopStereo(float* left, float* right, int frames);  // silence where frames are missing
  // Takes up to 32768 frames: left and right in turn, and their markers. Returns how many.
  size_t Drain(std::vector<float>& interleaved, std::vector<float>* markers = nullptr);

 private:
  struct Frame {
    std::atomic<float> left{0}, right{0}, marker{-1};
  };
  template <typename F>
  void Write(int frames, size_t keep, F&& frameAt);
  template <typename F>
  size_t Read(size_t most, F&& use);

  std::shared_mutex mSizeLock;  // shared by reader and writer, alone for a change of size
  std::vector<Frame> mFrames;
  // Frames since the last change of size: written, about to be written, oldest to keep, and read.
  std::atomic<uint64_t> mWritten{0}, mWriting{0}, mOldest{0};
  std::atomic<uint64_t> mRead{0};
};

}  // namespace zarvine
