#include "dsp/ResonanceLimit.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

using namespace zarvine;

TEST(ResonanceLimit, BendsOnlyWhatIsLoud) {
  std::vector<double> in;
  for (double x = -30; x < 30; x += 0.01) in.push_back(x);
  std::vector<double> out = in;
  LimitResonance(out.data(), int(out.size()));
  const double loud = std::pow(10, 6 / 20.0), most = std::pow(10, 10 / 20.0);
  for (size_t i = 1; i < in.size(); ++i) {
    if (std::abs(in[i]) < loud) {
      ASSERT_EQ(out[i], in[i]);
    } else {
      ASSERT_LE(std::abs(out[i]), most) << in[i];
    }
    // A corner would add a harsh sound of its own.
    const double step = out[i] - out[i - 1];
    ASSERT_TRUE(step > 0 && step < 0.0101) << in[i];
  }
}
