#pragma once

#include <cmath>
#include <cstdint>

#include "framework/core/Relaxed.h"
#include "framework/core/SpscRing.h"
#include "framework/os/SmallPages.h"

namespace zarvine {

// A frame of the input, and where the arrangement was as it came in.
struct MicTakeFrame {
  float left = 0, right = 0;
  double beat = 0;  // negative: the take is over, and what was sung to its end comes in
  double beatsPerSample = 0;
  double sampleRate = 0;    // Hz
  uint64_t takeNumber = 0;  // frames of two takes never belong together
  uint64_t loadCount = 0;   // of the project that it was recorded to

  // Without a jump or a change of tempo.
  bool Follows(const MicTakeFrame& last) const {
    return takeNumber == last.takeNumber && sampleRate == last.sampleRate &&
           std::abs(beatsPerSample - last.beatsPerSample) <= 1e-12 &&
           std::abs(beat - last.beat - last.beatsPerSample) <= beatsPerSample / 2;
  }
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
  iplug::Relaxed<int> late = 0;             // frames from a sound of the song to what is sung to it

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
