/*
 * Cuts sines off at many places and lets a fade carry on from each cut: SignalEnd takes in the
 * sound, FadeOut begins from it, and the faded frames are appended to the same vector, so the join
 * can be measured like the rest.
 */
#include "dsp/NoteTail.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

namespace zarvine {
namespace {

// What is cut off on a steep edge must neither get a kink there nor be thrown far out.
TEST(FadeOut, GoesOnSmoothlyWhereverASineIsCut) {
  constexpr int kLength = 240;
  for (double cyclesPerFrame : {0.001, 0.01, 0.03, 0.1}) {
    const double turn = 2 * M_PI * cyclesPerFrame;
    for (int cut = 0; cut < 16; ++cut) {
      std::vector<double> sound(1000);
      for (size_t i = 0; i < sound.size(); ++i) sound[i] = std::sin(turn * double(i) + cut);
      SignalEnd end;
      end.Add(sound.data(), sound.data(), int(sound.size()));
      FadeOut fade;
      fade.Begin(end, kLength);
      for (int i = 1; i <= kLength; ++i) sound.push_back(fade.At(double(i) / kLength).left);

      double sharpest = 0, peak = 0;
      for (size_t i = 1000; i + 1 < sound.size(); ++i) {
        // The second difference of a sine is at most about turn * turn, so the limit below allows
        // twice its own bend: near 0.79 at 0.1 cycles.
        sharpest = std::max(sharpest, std::abs(sound[i - 1] - 2 * sound[i] + sound[i + 1]));
        peak = std::max(peak, std::abs(sound[i]));
      }
      EXPECT_LT(sharpest, 2 * turn * turn + 0.001) << cyclesPerFrame << " cut at " << cut;
      EXPECT_LT(peak, 1.4) << cyclesPerFrame << " cut at " << cut;
      EXPECT_EQ(sound.back(), 0);
    }
  }
}

}  // namespace
}  // namespace zarvine
