#pragma once

#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>
#include <thread>

#include "framework/core/BackgroundWork.h"
#include "spectrometer/SpectrumPainter.h"
#include "spectrometer/SpectrumRingBuffer.h"

namespace zarvine {

// Draws what the ring hears, on a thread of its own, which sleeps while there is nothing new. All
// calls come from the UI thread.
class LiveSpectrum {
 public:
  struct Readout {  // of the newest analysis
    SpectrumAnalyzer::Peak peak;
    float outputDb = -120;  // peak of the sound since the one before
  };

  explicit LiveSpectrum(SpectrumRingBuffer& ring) : mRing(ring) {}
  ~LiveSpectrum();

  void Show(bool show);  // hidden, nothing is heard
  // What comes from now on is drawn so. All within their ranges.
  void Set(SpectrometerSettings settings, double sampleRate);

  void Follow();                    // draws what has come since; call it on every tick
  bool Take(SpectrumSlice& slice);  // the oldest that is drawn; false: there is none
  Readout Newest() const;

 private:
  struct Step {
    uint64_t from, to;  // frames of the ring
  };
  uint64_t StepSize() const;
  std::optional<Step> NextStep();
  void Run();

  SpectrumRingBuffer& mRing;
  mutable std::mutex mMutex;  // guards all below but the thread
  std::condition_variable mWake;
  SpectrometerSettings mSettings;
  double mSampleRate = 48000;
  int mChanges = 0;    // of the two
  uint64_t mRead = 0;  // up to this frame everything is drawn
  bool mShown = false, mEnds = false;
  std::optional<iplug::BackgroundWork> mWork;  // while the thread is to draw
  std::deque<SpectrumSlice> mSlices;
  Readout mNewest;
  std::thread mThread;  // from the first showing on
};

}  // namespace zarvine
