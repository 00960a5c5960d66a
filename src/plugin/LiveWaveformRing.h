#pragma once

#include <array>
#include <atomic>
#include <cstdint>

#include "dsp/Slots.h"
#include "framework/core/Relaxed.h"
#include "framework/os/SmallPages.h"

namespace zarvine {

// The newest 65,536 frames of a signal as a picture wants them. One thread writes; readers never
// lock, they copy again when a write came between.
class LiveWaveformRing {
 public:
  static constexpr uint32_t kFrames = 65536;

  // Markers tell how many frames before the newest one something lies; -1 none. `right` null: as
  // left; both null: silence.
  void Write(const float* left, const float* right, int frames, float speed, double markerA,
             double markerB);
  void WriteDoubles(const double* left, const double* right, int frames, float speed,
                    double markerA, double markerB);

  // Any thread. `copy` may run several times; what it took last is of one piece.
  template <typename F>
  void Read(F&& copy) const {
    for (;;) {
      const uint64_t before = mSequence.load(std::memory_order_acquire);
      if (before & 1) continue;
      copy(*this);
      if (mSequence.load(std::memory_order_acquire) == before) return;
    }
  }
  uint64_t FramesWritten() const { return mWritten.load(std::memory_order_acquire); }
  // By frame number, below FramesWritten. Two samples of 16 bits, 32767 is silence.
  uint32_t Packed(uint64_t frame) const {
    return std::atomic_ref(mSlots[frame % kFrames]).load(std::memory_order_acquire);
  }
  float Speed() const { return mGain.load(std::memory_order_acquire); }
  double MarkerA() const { return mMarkerA.load(std::memory_order_acquire); }  // frame number or -1
  double MarkerB() const { return mMarkerB.load(std::memory_order_acquire); }

 private:
  template <typename T>
  void WriteFrames(const T* left, const T* right, int frames, float gain, double a, double b);

  // No zeros: a ring that nobody looks at takes no real memory.
  mutable std::array<uint32_t, kFrames> mSlots;
  std::atomic<uint64_t> mWritten{0}, mSequence{0};
  std::atomic<float> mGain{1};
  std::atomic<double> mMarkerA{-1}, mMarkerB{-1};
};

constexpr int kWaveformTracks = 16;  // audio tracks that have a picture

// The pictures that the editor shows of oscillators and audio tracks while they play.
struct LiveWaveforms {
  iplug::SmallPages pages{this, sizeof(LiveWaveforms)};
  std::atomic<uint32_t> wantedOscillators{0}, wantedTracks{0};  // bit masks, set by the editor
  std::array<LiveWaveformRing, kOscillators> oscillators;
  std::array<LiveWaveformRing, kWaveformTracks> tracks;
  // How fast each picture slides, in points a frame, 0.05..20; part of the saved state.
  std::array<iplug::Relaxed<float>, kOscillators> oscillatorSpeed;
  std::array<iplug::Relaxed<float>, kWaveformTracks> trackSpeed;

  LiveWaveforms() {
    oscillatorSpeed.fill(1.0f);
    trackSpeed.fill(1.0f);
  }
};

// The pictures that a render of sound and video draws, with masks of those written since it looked.
struct WaveformTapSet {
  std::atomic<uint32_t> writtenOscillators{0}, writtenTracks{0};
  std::array<LiveWaveformRing, kOscillators> oscillators;
  std::array<LiveWaveformRing, kWaveformTracks> tracks;

  void WriteOscillator(int oscillator, const double* left, const double* right, int frames,
                       float speed, double markerA, double markerB);
};

}  // namespace zarvine
