#pragma once

namespace zarvine {

constexpr int kSincTaps = 32;

// The value at `fraction` (0 <= fraction < 1) past taps[15], from 32 consecutive values. Not for
// the audio thread: the first call makes a table.
float ReadSincInterpolated(const float taps[kSincTaps], float fraction);

// The value at t (0..1) between p1 and p2 on a smooth curve through all four (Catmull-Rom).
inline float CubicThrough(float p0, float p1, float p2, float p3, float t) {
  return p1 + t * ((p2 - p0) / 2 + t * ((p0 - 2.5f * p1 + 2 * p2 - 0.5f * p3) +
                                        t * (1.5f * (p1 - p2) + 0.5f * (p3 - p0))));
}

// The same limited to -1..1.
float ReadCubicInterpolated(float p0, float p1, float p2, float p3, float t);

}  // namespace zarvine
