#include "dsp/ResonanceLimit.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

using namespace zarvine;

namespace {

const std::vector<double> kLevels = [] {
  std::vector<double> levels;
  for (double x = -30; x < 30; x += 0.01) levels.push_back(x);
  return levels;
}();

std::vector<double> Bend(double entering, double resonance) {
  const size_t frames = kLevels.size();
  std::vector<double> out = kLevels;
  BendResonance(out.data(), std::vector<double>(frames, entering).data(),
                std::vector<double>(frames, resonance).data(), int(frames));
  return out;
}

double Decibels(double db) { return std::pow(10, db / 20); }

}  // namespace

TEST(ResonanceLimit, BendsOnlyWhatRingsLouderThanWhatEnters) {
  const struct {
    double entering, resonance, from;
  } cases[] = {{0.5, 1, Decibels(6)}, {0, 0.1, Decibels(6)}, {4, 1, 4},
               {4, 0.5, 8},           {0.5, 0, 30},          {4, 0, 30}};
  for (const auto& [entering, resonance, from] : cases) {
    const std::vector<double> out = Bend(entering, resonance);
    for (size_t i = 1; i < out.size(); ++i) {
      if (std::abs(kLevels[i]) < from) {
        ASSERT_EQ(out[i], kLevels[i]) << entering << " " << resonance;
      } else {
        ASSERT_LE(std::abs(out[i]), from * Decibels(1)) << entering << " " << resonance;
      }
      // A corner would add a harsh sound of its own.
      const double step = out[i] - out[i - 1];
      ASSERT_TRUE(step > 0 && step < 0.0101) << kLevels[i];
    }
  }
}
