#pragma once

#include <array>
#include <cstdint>

#include "dsp/Slots.h"
#include "dsp/ZeroPages.h"

namespace zarvine {

// Oscillators exchange sound in lanes: one for each key, so that a note modulates the note of the
// same key, and a shared one for oscillators whose notes don't correspond.
constexpr int kSharedLane = 128;
constexpr int kLanes = 129;

// Which lanes of a bus were written in this block, and where they are.
class DirtyLaneTracker {
 public:
  DirtyLaneTracker() { mSlot.fill(-1); }

  bool IsUsed(int lane) const { return mSlot[lane] >= 0; }
  int Slot(int lane) const { return mSlot[lane]; }
  void Mark(int lane, int slot) {
    if (!IsUsed(lane)) mUsed[mCount++] = uint8_t(lane);
    mSlot[lane] = slot;
  }
  void Clear() {
    while (mCount > 0) mSlot[mUsed[--mCount]] = -1;
  }

  int Count() const { return mCount; }
  int Lane(int i) const { return mUsed[i]; }  // i-th lane written, 0 <= i < Count()

 private:
  std::array<int32_t, kLanes> mSlot;
  std::array<uint8_t, kLanes> mUsed;
  int mCount = 0;
};

class ExchangeLanes;

// One path of sound for one block: a set of lanes that writers add into and readers read. A lane
// that nobody wrote reads as silence. Mono buses have only the left channel.
class LaneBus {
 public:
  // The lane's frames, for adding to; silent at the first call of a block. Audio thread.
  double* Write(int lane, int channel = 0);
  // Never null; silence when the lane was not written.
  const double* Read(int lane, int channel = 0) const;

  bool IsUsed(int lane) const { return mLanes.IsUsed(lane); }
  const DirtyLaneTracker& UsedLanes() const { return mLanes; }

 private:
  friend class ExchangeLanes;
  ExchangeLanes* mOwner = nullptr;
  int mChannels = 2;
  DirtyLaneTracker mLanes;
};

// Owns the memory of all buses between the eight oscillators. A lane takes memory only in blocks in
// which its key sounds, and the same memory serves again in the next block, so the cost follows the
// keys held and not the 129 lanes of 200 buses.
//
// Once: SetCapacity. Per block: BeginBlock, before the first oscillator renders; then hand the
// buses that the routing needs to the oscillators, and null for the others.
class ExchangeLanes {
 public:
  ExchangeLanes();
  ExchangeLanes(const ExchangeLanes&) = delete;

  // Frames of the largest block. Allocates when it changes; the buses stay where they are.
  void SetCapacity(int frames);
  int Capacity() const { return mCapacity; }

  // Empties every bus. `frames` of each lane are valid until the next call.
  void BeginBlock(int frames);

  struct Target {  // what oscillators send into this one
    LaneBus dfm, afm, am;
    LaneBus blend[kOscillators];  // by source
  };
  Target targets[kOscillators];

  struct Source {      // what an oscillator tells about itself
    LaneBus monoMix;   // its voices, as the modulation source "OSC"
    LaneBus keyLevel;  // loudest envelope of each key; no shared lane
  };
  Source sources[kOscillators];

  size_t TouchedBytes() const { return mMostSlots * SlotBytes(); }  // real memory in use

 private:
  friend class LaneBus;
  size_t SlotBytes() const { return size_t(mCapacity) * sizeof(double); }
  double* Slot(int slot) const {
    return static_cast<double*>(mMemory.Data()) + size_t(slot) * size_t(mCapacity);
  }
  template <class F>
  void ForEachBus(F use);

  ZeroPages mMemory;  // slot 0 is the silence that readers get; slots are handed out from 1 up
  int mCapacity = 0, mFrames = 0;
  int mNextSlot = 1;
  size_t mMostSlots = 1;
};

inline const double* LaneBus::Read(int lane, int channel) const {
  const int slot = mLanes.Slot(lane);
  return mOwner->Slot(slot < 0 ? 0 : slot + channel);
}

}  // namespace zarvine
