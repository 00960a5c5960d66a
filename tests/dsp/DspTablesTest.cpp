/*
 * Compares fast approximations with the standard library over wide ranges and pins single results
 * where a range ends or two pieces meet. The band edges and the steep gain are held against worked
 * values in the same way.
 */
#include "dsp/DspTables.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "dsp/BandEdges.h"

namespace zarvine {

TEST(DspTables, ExponentialsStayCloseAndWithinTheirRange) {
  for (double x = -20; x <= 20; x += 0.0137) EXPECT_NEAR(FastExp2(x) / std::exp2(x), 1, 1e-4) << x;
  // Just below a whole number and on it the results must agree, so that no step appears where one
  // octave joins the next.
  for (int x = -3; x <= 3; ++x) EXPECT_NEAR(FastExp2(x - 1e-12) / FastExp2(x), 1, 1e-11) << x;
  EXPECT_EQ(FastExp2(0), 1);
  EXPECT_EQ(FastExp2(1), 2);
  EXPECT_EQ(FastExp2(-20.5), 0);
  EXPECT_EQ(FastExp2(25), FastExp2(20));
  EXPECT_EQ(FastExp2(std::numeric_limits<double>::quiet_NaN()), 0);
  EXPECT_NEAR(FastPow10(-1.5), std::pow(10, -1.5), 3e-5);
}

TEST(DspTables, LogarithmIsHighestAtPowersOfTwo) {
  EXPECT_NEAR(FastLog2(1), 0.0573, 1e-4);
  EXPECT_NEAR(FastLog2(2), 1.0573, 1e-4);
  for (double x = 1e-5; x < 1e5; x *= 1.07) EXPECT_NEAR(FastLog2(x), std::log2(x), 0.0574);
}

TEST(DspTables, SineReadsBetweenItsEntries) {
  for (double phase = 0; phase < 1; phase += 0.00123) {
    EXPECT_NEAR(ReadSine(phase), std::sin(2 * M_PI * phase), 1e-7);
  }
}

TEST(DspTables, LfoShapesStartAndEndWhereTheirCycleDoes) {
  struct {
    double start, half, end;
  } const expected[] = {{0, 0, 0},   {-1, 1, -1},   {-1, 0, 1},   {1, 0, -1},
                        {1, -1, -1}, {-1, -0.5, 1}, {1, -0.5, -1}};
  // The row number is also the table index, so the rows must keep the order of LfoShapeTables.
  for (size_t wave = 0; wave < std::size(expected); ++wave) {
    EXPECT_NEAR(ReadLfoTable(LfoShapeTables[wave], 0), expected[wave].start, 1e-6) << wave;
    EXPECT_NEAR(ReadLfoTable(LfoShapeTables[wave], 0.5), expected[wave].half, 1e-6) << wave;
    EXPECT_NEAR(ReadLfoTable(LfoShapeTables[wave], 1), expected[wave].end, 1e-6) << wave;
  }
  // (1 - cos(pi / 4)) / 2 = 0.1464466.
  EXPECT_NEAR(ReadLfoTable(RaisedCosineTable, 0.25), 0.1464466, 1e-6);
}

TEST(BandEdges, ReachEquallyFarAndStopAtTheLimits) {
  double low = 0, high = 0;
  GetBandEdges(1000, 0, 48000, low, high);
  // Both edges lie an eighth of an octave away: 1000 / 917.0 and 1090.5 / 1000 are both about
  // 2^0.125.
  EXPECT_NEAR(low, 917.0, 0.05);
  EXPECT_NEAR(high, 1090.5, 0.05);
  GetBandEdges(1000, 1, 48000, low, high);
  EXPECT_NEAR(std::log2(high / 1000), 3.96125, 1e-9);
  GetBandEdges(30000, 0.5, 32000, low, high);
  EXPECT_DOUBLE_EQ(high, 0.49 * 32000);
  GetBandEdges(2, 0.99, 48000, low, high);
  EXPECT_EQ(low, 1);
}

TEST(BandEdges, SteepGainFollowsItsFormulaAtAnyRatio) {
  for (const double ratio : {0.5, 0.99, 1.0, 1.01, 2.0, 3.0}) {
    const double exact = 1 / std::sqrt(1 + std::pow(ratio, 128));
    EXPECT_NEAR(SteepLowpassGain(ratio) / exact, 1, 1e-9) << ratio;
  }
  EXPECT_EQ(SteepLowpassGain(0), 1);
  // 1e9 to the power of 128 overflows a double, yet the gain must come out as 0.
  EXPECT_EQ(SteepLowpassGain(1e9), 0);
}

}  // namespace zarvine
