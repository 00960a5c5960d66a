#include "engine/SidechainEq.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace zarvine {
namespace {

// Level in dB that a sine keeps.
double GainAt(SidechainEq eq, double hz) {
  std::vector<double> wave(48000);
  for (size_t t = 0; t < wave.size(); ++t) wave[t] = std::sin(2 * M_PI * hz * double(t) / 48000);
  eq.Process(wave.data(), int(wave.size()));
  double sum = 0;
  for (size_t t = 24000; t < 48000; ++t) sum += wave[t] * wave[t];
  return 10 * std::log10(2 * sum / 24000);
}

TEST(SidechainEq, RaisesAndLowersItsThreeRanges) {
  SidechainEq eq;
  eq.Tune(6, -9, 12, 48000);
  EXPECT_NEAR(GainAt(eq, 20), 6, 0.2);
  EXPECT_NEAR(GainAt(eq, 200), 3, 0.7);
  EXPECT_NEAR(GainAt(eq, 20000), 12, 0.2);
  SidechainEq middle;
  middle.Tune(0, -9, 0, 48000);
  EXPECT_NEAR(GainAt(middle, 1000), -9, 0.01);
  EXPECT_NEAR(GainAt(middle, 20), 0, 0.01);
}

TEST(SidechainEq, RecoversFromBadInput) {
  SidechainEq eq;
  eq.Tune(3, 3, 3, 48000);
  std::vector<double> lane(16, NAN);
  eq.Process(lane.data(), 16);
  EXPECT_EQ(lane[15], 0);
  EXPECT_NEAR(GainAt(eq, 20), 3, 0.2);
}

}  // namespace
}  // namespace zarvine
