#pragma once

#include <cstdint>

#include "framework/core/Relaxed.h"
#include "framework/core/SpscRing.h"
#include "framework/os/SmallPages.h"

namespace zarvine {

// A frame of the input as it was heard beside the arrangement.
struct MicTakeFrame {
  float left = 0, right = 0;
  double beat = 0;
  double beatsPerSample = 0;
  double sampleRate = 0;    // Hz
  uint64_t takeNumber = 0;  // frames of two takes never belong together
  uint64_t loadCount = 0;   // of the project that it was recorded to
};

// What the microphone's track records, on its way to a file. The audio thread writes, the editor's
// idle step reads without a lock. A take ends where the number changes, and where one frame's beat
// doesn't follow from that of the frame before.
struct MicTakes {
  static constexpr size_t kFrames = 65535;
  iplug::SmallPages pages{this, sizeof(MicTakes)};

  iplug::Relaxed<uint64_t> takeNumber = 0;
  iplug::Relaxed<uint64_t> loadCount = 0;
  iplug::Relaxed<bool> overflowed = false;  // frames came faster than they were read

  // Audio thread. False when there is no room.
  bool Write(const MicTakeFrame& frame) { return mRing.Count() < kFrames && mRing.Push(frame); }
  void EndTake() { takeNumber = takeNumber + 1; }  // under the engine lock
  // UI thread. False when nothing waits.
  bool Read(MicTakeFrame& frame) { return mRing.Pop(frame); }
  bool HasFrames() const { return mRing.Count() > 0; }

 private:
  iplug::SpscRing<MicTakeFrame, kFrames + 1> mRing;
};

}  // namespace zarvine
