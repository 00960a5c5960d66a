#pragma once

namespace zarvine {

constexpr int kSincTaps = 32, kSincCentre = 15;

// The value at `fraction` (0 <= fraction < 1) past taps[kSincCentre], from consecutive values. Not
// for the audio thread: the first call makes a table.
float ReadSincInterpolated(const float taps[kSincTaps], float fraction);

// The value at t (0..1) between p1 and p2 on a smooth curve through all four (Catmull-Rom), limited
// to -1..1.
float ReadCubicInterpolated(float p0, float p1, float p2, float p3, float t);

}  // namespace zarvine
