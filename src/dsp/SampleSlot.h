#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "dsp/SoundCopies.h"
#include "framework/core/Relaxed.h"

namespace zarvine {

class WaveformPeaks;  // media/WaveformPeaks.h

// A decoded sample as an oscillator plays it. Never changes once it is made.
struct SampleBuffer {
  SampleBuffer(std::vector<float> frames, double rate,
               std::shared_ptr<const WaveformPeaks> peaks = nullptr);

  const std::vector<float> data;           // mono, one value a frame
  const double sampleRate;                 // Hz; 0 when the source gave none
  const std::vector<int> risingCrossings;  // frames after which the wave rises through zero
  const SoundCopies copies;                // to read it at any speed
  const std::shared_ptr<const WaveformPeaks> peaks;  // for drawing it; null when nobody does
  const bool startsInSwing, endsInSwing;             // it would click where it is over

  int Frames() const { return int(data.size()); }
};

// The sample of one oscillator. Other threads put a new one in; the audio thread takes it over at
// the start of a block and never frees the old one: that is for FreeUnused.
class SampleSlot {
 public:
  // Any thread but the audio thread. Null removes the sample.
  void Set(std::shared_ptr<const SampleBuffer> sample);
  std::shared_ptr<const SampleBuffer> Get() const;
  void FreeUnused();  // now and then, from the UI thread's idle step

  // Audio thread, once per block, before the voices render.
  void TakeNewest();
  // What the audio thread took last, and a number that changes with it. A voice keeps the pointer
  // only as long as the number stays.
  const SampleBuffer* Current() const { return mPlaying.load(std::memory_order_relaxed); }
  int Generation() const { return mTaken; }

 private:
  mutable std::mutex mMutex;                               // among the other threads
  std::shared_ptr<const SampleBuffer> mShared;             // the newest
  std::vector<std::shared_ptr<const SampleBuffer>> mKept;  // all that the audio thread may hold

  std::atomic<const SampleBuffer*> mNewest{nullptr};
  std::atomic<const SampleBuffer*> mPlaying{nullptr};  // written by the audio thread
  std::atomic<int> mGeneration{0};
  int mTaken = 0;
};

}  // namespace zarvine
