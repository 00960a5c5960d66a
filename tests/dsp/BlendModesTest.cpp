#include "dsp/BlendModes.h"

#include <gtest/gtest.h>

#include <cmath>

namespace zarvine {
namespace {

TEST(BlendModes, EachModeHasItsOwnFormula) {
  struct Case {
    int mode;
    double a, b, expected;
  };
  // Worked out by hand; the soft corners leave a small rest.
  for (const Case& c : {
           Case{kBlendOff, 0.3, 0.5, 0.3},
           Case{kBlendMultiply, 0.5, -0.4, -0.2},
           Case{kBlendDarken, 0.8, -0.4, -0.4002},
           Case{kBlendAdd, 0.5, 0.25, 0.75},
           Case{kBlendScreen, 0.5, 0.5, 0.75},
           Case{kBlendLighten, 0.8, -0.4, 0.8002},
           Case{kBlendOverlay, 0.5, 0.4, 0.7},     // a high: sum - product
           Case{kBlendOverlay, -0.5, 0.4, -0.3},   // a low: sum + product
           Case{kBlendHardLight, -0.5, 0.4, 0.1},  // b high
           Case{kBlendDifference, 0.2, 0.7, 0.5001},
           Case{kBlendSubtract, 0.2, 0.7, -0.5},
           Case{kBlendAnd, 0.001, 1, 32 / 32767.0 * 0.02 * 0.5 + 0.0005},
           Case{kBlendOr, 0.5, 0.25, 0.5 * 16383 / 32767 + 0.25},  // 16383 | 8191 = 16383
           Case{kBlendXor, 0.5, 0.5, 0},
           Case{kBlendNot, 0.3, 0.9, -0.3},
           Case{kBlendNand, 1, 1, -0.5 * 32768 / 32767 - 0.5},
           Case{kBlendNor, 0.5, 0.5, -0.5 * 16384 / 32767 - 0.25},
           Case{kBlendXnor, 0.5, 0.5, 0.5 - 0.5 / 32767},
           Case{kBlendGreater, 0.8, 0.2, 0.8},
           Case{kBlendGreater, 0.2, 0.8, 0.8},
           Case{kBlendLess, 0.8, 0.2, 0.2},
           Case{kBlendEqual, 0.6, 0.6, 0.6},
           Case{kBlendEqual, 0.6, 0.2, 0},
           Case{kBlendGate, 0.7, 0.2, 0.7},
           Case{kBlendGate, 0.7, -0.2, 0},
           Case{kBlendRectify, 0, 0, -0.995},
           Case{kBlendRectify, 1, 0.5, 0.5},
           Case{kBlendFold, 2, 0.5, -0.5},
           Case{kBlendFold, 0.25, 0.25, 0.5},
           Case{kBlendFold, -1, -0.5, -0.5},
           Case{kBlendSpectral, -0.8, 0.3, -0.5},
           Case{kBlendSpectral, 0, 0.3, 0},
           Case{99, 0.3, 0.5, 0.3},
       })
    EXPECT_NEAR(BlendSamples(c.a, c.b, c.mode), c.expected, 1e-4)
        << (c.mode < kBlendModeCount ? kBlendModeTexts[c.mode].name : "?") << " of " << c.a << ", "
        << c.b;
}

TEST(BlendModes, KnobMorphsBetweenNeighbours) {
  EXPECT_DOUBLE_EQ(MorphBlend(0.5, 0.4, -3), 0.5);
  EXPECT_DOUBLE_EQ(MorphBlend(0.5, 0.4, 0.5), 0.35);
  EXPECT_DOUBLE_EQ(MorphBlend(0.5, 0.4, 30), BlendSamples(0.5, 0.4, kBlendSpectral));
  // Screen works on 0..1 and comes back to -1..1.
  EXPECT_DOUBLE_EQ(MorphBlend(0.5, 0.4, 4), 2 * (1 - 0.25 * 0.3) - 1);
  // No jump anywhere along the knob.
  for (double blend = 0; blend < 23; blend += 0.001)
    EXPECT_NEAR(MorphBlend(0.5, -0.4, blend), MorphBlend(0.5, -0.4, blend + 0.001), 0.004) << blend;
}

}  // namespace
}  // namespace zarvine
