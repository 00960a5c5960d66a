/*
 * Checks the curve that holds back a loud resonance and the follower of the level that enters. The
 * first test sends a ramp of levels through BendResonance and compares the result with the ramp,
 * the second feeds EnteringLevel one sound in pieces of two sizes. Bend overwrites a copy of the
 * shared ramp, so kLevels stays as the reference.
 */
#include "dsp/ResonanceLimit.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "dsp/MultiModeFilter.h"

using namespace zarvine;

namespace {

const std::vector<double> kLevels = [] {
  std::vector<double> levels;
  for (double x = -30; x < 30; x += 0.01) levels.push_back(x);
  return levels;
}();

std::vector<double> Bend(double entering, double resonance, int style) {
  const size_t frames = kLevels.size();
  std::vector<double> out = kLevels;
  BendResonance(out.data(), std::vector<double>(frames, entering).data(),
                std::vector<double>(frames, resonance).data(), style, int(frames));
  return out;
}

double Decibels(double db) { return std::pow(10, db / 20); }

}  // namespace

TEST(ResonanceLimit, BendsOnlyWhatRingsLouderThanWhatEnters) {
  // `from` is where bending may begin. For the ladder at an entering level of 4 with resonance 0.5
  // it is 4 / 0.5 = 8; with no resonance it is 30, past the ramp, so nothing may change.
  const struct {
    double entering, resonance, from;
    int style = kFilterLadder;
  } cases[] = {{0.5, 1, Decibels(6)},
               {0, 0.1, Decibels(6)},
               {4, 1, 4},
               {4, 0.5, 8},
               {0.5, 0, 30},
               {4, 0, 30},
               {4, 0, 30, kFilterNinetyDegrees},
               {4, 0.5, 4.4, kFilterNinetyDegrees}};
  for (const auto& [entering, resonance, from, style] : cases) {
    const std::vector<double> out = Bend(entering, resonance, style);
    for (size_t i = 1; i < out.size(); ++i) {
      if (std::abs(kLevels[i]) < from) {
        ASSERT_EQ(out[i], kLevels[i]) << entering << " " << resonance;
      } else {
        ASSERT_LE(std::abs(out[i]), from * Decibels(1)) << entering << " " << resonance;
      }
      // A corner would add a harsh sound of its own.
      const double step = out[i] - out[i - 1];
      // The ramp rises by 0.01 a frame, so the bent one must keep rising, but no more steeply.
      ASSERT_TRUE(step > 0 && step < 0.0101) << kLevels[i];
    }
  }
}

// Else a held resonance would ring on as loud as the note began.
TEST(ResonanceLimit, ForgetsWhatWasLoudAtTheSameTimeInAnyStretches) {
  std::vector<double> sound(48000, 0.1), silence(48000);
  sound[1000] = -4;
  const auto follow = [&](int stretch) {
    std::vector<double> levels(sound.size());
    double level = 0;
    for (int at = 0, count; at < 48000; at += count) {
      count = std::min(stretch, 48000 - at);
      // Each stretch gets a fresh follower, so what it remembers has to pass through `level`.
      EnteringLevel entering;
      entering.Follow(&silence[size_t(at)], &sound[size_t(at)], count, 48000, level);
      entering.Find(&levels[size_t(at)], count);
    }
    return levels;
  };
  const std::vector<double> levels = follow(128), others = follow(7);
  EXPECT_EQ(levels[0], 0.1);
  EXPECT_NEAR(levels[1000], 4, 1e-9);
  EXPECT_GT(levels[2400], 3.7);  // a long wave later
  EXPECT_LT(levels[47999], 0.6);
  for (size_t i = 0; i < levels.size(); ++i) ASSERT_NEAR(levels[i], others[i], 1e-9) << i;
}
