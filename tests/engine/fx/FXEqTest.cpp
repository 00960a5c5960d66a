/*
 * Measures the equalizer's gain with single sines: none when flat, and each band's own setting
 * within its range.
 */
#include "engine/fx/FXEq.h"

#include <gtest/gtest.h>

#include "engine/fx/PlayPedal.h"

namespace zarvine {
namespace {

// The sine goes in at full level, so its level in decibels afterwards is the gain. The same eq is
// played on from tone to tone.
double GainAt(FXEq& eq, double hz) { return Decibels(LevelAt(Play(eq, Sine(hz, 48000)), hz)); }

TEST(FXEq, FlatIsTransparent) {
  FXEq eq;
  Tune(eq, {{FXEq::kSlope, 1}, {FXEq::kMix, 100}});
  const Sound in = Sine(3000, 4096), out = Play(eq, in);
  for (size_t i = 0; i < 4096; ++i) ASSERT_NEAR(out.channels[0][i], in.channels[0][i], 1e-12);
}

TEST(FXEq, EachBandTurnsItsOwnRange) {
  FXEq eq;
  Tune(eq, {{FXEq::kLow, 12}, {FXEq::kMid, -6}, {FXEq::kHigh, -24}, {FXEq::kMix, 100}});
  EXPECT_NEAR(GainAt(eq, 10), 12, 0.3);
  EXPECT_NEAR(GainAt(eq, 1000), -6, 1.2);  // the shelves reach in a little
  EXPECT_NEAR(GainAt(eq, 20000), -24, 0.3);
}

}  // namespace
}  // namespace zarvine
