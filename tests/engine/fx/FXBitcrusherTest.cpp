/*
 * Checks the two ways the pedal coarsens a sound, by rounding its levels and by holding its
 * samples, with the mix at 100 so that no dry sound blurs the result.
 */
#include "engine/fx/FXBitcrusher.h"

#include <gtest/gtest.h>

#include "engine/fx/PlayPedal.h"

namespace zarvine {
namespace {

TEST(FXBitcrusher, DepthSetsTheSteps) {
  const Sound in = Sine(500, 480);
  for (double bits : {1.0, 4.0, 16.0}) {
    FXBitcrusher crusher;
    Tune(crusher, {{FXBitcrusher::kBits, bits}, {FXBitcrusher::kMix, 100}});
    const Sound out = Play(crusher, in);
    // 4 bits give 8 steps per side, so 0.3 becomes round(2.4) / 8 = 0.25.
    const double steps = std::exp2(bits - 1);
    for (size_t i = 0; i < 480; ++i) {
      EXPECT_EQ(out.channels[0][i], std::round(in.channels[0][i] * steps) / steps);
    }
  }
}

// Lengths of the stretches between two changes of the output.
std::vector<int> HoldsOf(const Sound& sound) {
  std::vector<int> holds;
  int length = 1;
  for (size_t i = 1; i < sound.channels[0].size(); ++i, ++length) {
    if (sound.channels[0][i] == sound.channels[0][i - 1]) continue;
    holds.push_back(length);
    length = 0;
  }
  // The first stretch is dropped, and the last, cut off by the end, was never added. The output
  // must change at least once, as erasing from an empty vector is undefined.
  holds.erase(holds.begin());
  return holds;
}

TEST(FXBitcrusher, HoldsSamplesEvenlyOrNot) {
  FXBitcrusher crusher;
  // With few bits, neighbouring holds near the wave's top would round to the same value and count
  // as one.
  Tune(crusher, {{FXBitcrusher::kBits, 32}, {FXBitcrusher::kRate, 4}, {FXBitcrusher::kMix, 100}});
  for (int hold : HoldsOf(Play(crusher, Sine(50, 800)))) EXPECT_EQ(hold, 4);
  crusher.Init(96000);  // as coarse as at 48 kHz
  for (int hold : HoldsOf(Play(crusher, Sine(50, 800)))) EXPECT_EQ(hold, 8);
  crusher.Init(48000);

  crusher.SetParam(FXBitcrusher::kJitter, 100);
  const std::vector<int> holds = HoldsOf(Play(crusher, Sine(50, 800)));
  EXPECT_LE(*std::min_element(holds.begin(), holds.end()), 2);
  EXPECT_GE(*std::max_element(holds.begin(), holds.end()), 5);
}

}  // namespace
}  // namespace zarvine
