#pragma once

#include <array>
#include <cstdint>

#include "plugin/LiveWaveformRing.h"

namespace zarvine {

// The newest of a ring as a curve to draw, the newest frame at its right end.
struct WaveformSnapshot {
  static constexpr int kPoints = 2048;
  struct Point {
    float min = 0, max = 0;  // equal where the curve is a line
  };

  std::array<Point, kPoints> points{};
  int64_t endPosition = 0;  // of the right end, in points since the ring's first frame
  int64_t sampleCount = 0;  // frames written so far
  bool anchored = false;    // the right end stands where a cycle of the wave begins
};

// Any thread; allocates nothing. Frames before `firstFrame` don't show. A `zoom` above 0, in points
// a frame, takes the place of the ring's own.
void ReadSnapshot(const LiveWaveformRing& ring, WaveformSnapshot& snapshot, uint64_t firstFrame = 0,
                  float zoom = -1);

}  // namespace zarvine
