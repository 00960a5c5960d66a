#pragma once

namespace zarvine {

constexpr int kSincTaps = 32;

// Builds the table of ReadSincInterpolated, whose first call does it otherwise: call this before
// real-time use.
void BuildSincTable();

// The value at `fraction` (0 <= fraction < 1) past taps[15], from 32 consecutive values.
float ReadSincInterpolated(const float taps[kSincTaps], float fraction);

// The value at t (0..1) between p1 and p2 on a smooth curve through them, limited to -1..1.
float ReadCubicInterpolated(float p0, float p1, float p2, float p3, float t);

}  // namespace zarvine
