#pragma once

#include "media/LiveWaveformSnapshot.h"

namespace zarvine {

// A live waveform on its way across the screen. New sound is drawn as it comes; while none does it
// slides on to the left, until nothing is left of it.
class WaveformScrollBuffer {
 public:
  void Reset(const LiveWaveformRing& ring) {  // begins with what comes now
    *this = {};
    mReadFrom = mSeen = ring.FramesWritten();
  }
  // `now` in seconds, `speed` in points a frame.
  void Advance(const LiveWaveformRing& ring, double now, double rate, int blockFrames, float speed);
  const WaveformSnapshot& Wave() const { return mWave; }

 private:
  WaveformSnapshot mWave;
  uint64_t mReadFrom = 0, mSeen = 0;  // frames of the ring
  double mRead = -1, mMoved = -1;     // when it was
  double mFraction = 0;               // of a point
};

}  // namespace zarvine
