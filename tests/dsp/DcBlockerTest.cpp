/*
 * Runs a constant and square waves through the blocker and checks that the offset fades without a
 * jump and that the predicted peak of the filtered edges matches the measured one.
 */
#include "dsp/DcBlocker.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

namespace zarvine {
namespace {

TEST(DcBlocker, SwitchesWithoutAStep) {
  constexpr double kConstant = 0.5;
  DcBlocker blocker;
  double last = 0, steepest = 0;
  std::vector<double> ends;
  for (bool on : {true, false, true}) {
    std::vector<double> sound(4803, kConstant);
    on ? blocker.Process(sound.data(), 4803) : blocker.Pass(sound.data(), 4803);
    for (double x : sound) {
      // A last of 0 marks the very first sample, whose step from nothing would break the limit of
      // 0.005.
      if (last != 0) steepest = std::max(steepest, std::abs(x - last));
      last = x;
    }
    ends.push_back(last);
  }
  EXPECT_LT(steepest, 0.01 * kConstant);
  EXPECT_NEAR(ends[0], 0, 1e-6);
  EXPECT_NEAR(ends[1], kConstant, 1e-6);
  EXPECT_NEAR(ends[2], 0, 1e-6);
}

TEST(DcBlocker, TellsHowMuchHigherEdgesCome) {
  for (int period : {60, 440, 1500}) {
    DcBlocker blocker;
    std::vector<double> square(48000);
    for (size_t i = 0; i < square.size(); ++i) square[i] = int(i) % period < period / 2 ? 1 : -1;
    blocker.Process(square.data(), int(square.size()));
    // The first half is left out so that the start has settled.
    const double peak = *std::max_element(square.begin() + 24000, square.end());
    EXPECT_NEAR(blocker.Lift(1.0 / period), peak, 0.15 * peak) << period;
  }
}

}  // namespace
}  // namespace zarvine
