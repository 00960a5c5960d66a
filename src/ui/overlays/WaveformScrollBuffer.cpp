/*
 * Reads a new snapshot when the ring's frame count has changed; otherwise slides the old points to
 * the left with time and fills the right end with empty ones.
 */
#include "ui/overlays/WaveformScrollBuffer.h"

#include <algorithm>
#include <cmath>

namespace zarvine {

void WaveformScrollBuffer::Advance(const LiveWaveformRing& ring, double now, double rate,
                                   int blockFrames, float speed) {
  if (mMoved < 0) mRead = mMoved = now;
  if (ring.FramesWritten() != mSeen) {
    ReadSnapshot(ring, mWave, mReadFrom, speed);
    mSeen = uint64_t(mWave.sampleCount);
    mFraction = 0;
    mRead = mMoved = now;
    return;
  }
  if (!(rate > 0) || !std::isfinite(rate)) rate = 44100;
  speed = std::isfinite(speed) ? std::clamp(speed, 0.05f, 20.0f) : 1;
  // Two blocks, at least 50 ms, may pass before the next sound.
  const double patience = std::max(2.0 * std::max(blockFrames, 0) / rate, 0.05);
  // Time before the patience ran out, or already used by the last call, does not count.
  const double way = now - std::max(mRead + patience, mMoved);
  mMoved = now;
  if (way <= 0) return;
  mReadFrom = mSeen;
  constexpr int kPoints = WaveformSnapshot::kPoints;
  // The rest of a point is carried on: 1 ms at 44100 and speed 0.05 is 2.205 points, so 2 move
  // now.
  const double points = std::min(way * rate * double(speed) + mFraction, double(kPoints));
  const int whole = int(points);
  mFraction = points - whole;
  auto& wave = mWave.points;
  std::move(wave.begin() + whole, wave.end(), wave.begin());
  std::fill(wave.end() - whole, wave.end(), WaveformSnapshot::Point{});
}

}  // namespace zarvine
