#include "ui/kit/WheelSteps.h"

#include <gtest/gtest.h>

#include "support/FakeClock.h"

namespace zarvine {
namespace {

TEST(WheelSteps, CountWholeNotchesOfOneTurn) {
  FakeClock clock;
  WheelSteps wheel;
  const auto turn = [&](float part, int times) {
    int steps = 0;
    for (int i = 0; i < times; ++i) steps += wheel.Take(part);
    return steps;
  };
  for (const int parts : {1, 8, 12, 120}) EXPECT_EQ(turn(-1.0f / float(parts), parts), -1) << parts;
  EXPECT_EQ(turn(0.9f, 1), 0);
  EXPECT_EQ(turn(-0.9f, 1), 0) << "back";
  clock.Advance(60'000'000'000);
  EXPECT_EQ(turn(-0.2f, 1), 0) << "another turn, much later";
  EXPECT_EQ(turn(-2.8f, 1), -3);
}

}  // namespace
}  // namespace zarvine
