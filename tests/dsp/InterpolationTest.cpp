/*
 * Checks both interpolators at known places: a cosine read between taps, and four points read
 * between the middle two.
 */
#include "dsp/Interpolation.h"

#include <gtest/gtest.h>

#include <cmath>

namespace zarvine {
namespace {

TEST(Interpolation, SincFollowsASineBetweenItsValues) {
  float taps[kSincTaps];
  for (double cyclesPerValue : {0.0, 0.05, 0.2, 0.35}) {
    for (int i = 0; i < kSincTaps; ++i) taps[i] = float(std::cos(6.283185307 * cyclesPerValue * i));
    // The read falls between taps 15 and 16, so a fraction of 0.5 must give the cosine at 15.5.
    for (float fraction : {0.0f, 0.1f, 0.5f, 0.999f})
      EXPECT_NEAR(ReadSincInterpolated(taps, fraction),
                  std::cos(6.283185307 * cyclesPerValue * (15 + fraction)), 0.001)
          << cyclesPerValue << " " << fraction;
  }
}

TEST(Interpolation, CubicMeetsItsPointsWithinFullScale) {
  EXPECT_FLOAT_EQ(ReadCubicInterpolated(0, 0.25f, 0.5f, 0.75f, 0.5f), 0.375f);
  EXPECT_FLOAT_EQ(ReadCubicInterpolated(0.9f, 0.25f, 0.5f, -0.9f, 0), 0.25f);
  EXPECT_FLOAT_EQ(ReadCubicInterpolated(0.9f, 0.25f, 0.5f, -0.9f, 1), 0.5f);
  // Middle points of 2 must come out limited to 1.
  EXPECT_EQ(ReadCubicInterpolated(0, 2, 2, 0, 0.5f), 1);
}

}  // namespace
}  // namespace zarvine
