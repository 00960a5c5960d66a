/*
 * Checks how long delays and reverbs are expected to sound on, and how FxTail fades a tail out.
 * Tail builds an estimate for one node from a map of parameters; at() throws if Add asks for one
 * that isn't listed.
 */
#include "engine/fx/FxTail.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <vector>

#include "engine/ParamIndex.h"

namespace zarvine {
namespace {

FxTailEstimate Tail(FxNodeId node, double tempo, std::map<int, double> params) {
  FxTailEstimate tail;
  tail.Add(node, tempo, [&](int param) { return params.at(param); });
  return tail;
}

TEST(FxTail, EchoesLastUntilTheyAreInaudible) {
  const auto delay = [](double feedback) {
    return Tail(8, 120, {{2253, 500}, {2254, 400}, {2255, feedback}, {2257, 0}});
  };
  EXPECT_NEAR(delay(50).delay, 6.64, 0.005);
  EXPECT_NEAR(delay(0).delay, 1.0, 1e-9);
  EXPECT_NEAR(delay(95).delay, 89.8, 0.1);
  EXPECT_EQ(delay(100).delay, 3600);  // they never would be
  // The longer of the two times, 0.5 s, plus 0.1 s.
  EXPECT_EQ(delay(50).firstEcho, 0.6);
}

TEST(FxTail, SyncedDelaysFollowTheTempo) {
  const auto firstEcho = [](double tempo, double time) {
    return Tail(26, tempo, {{2512, time}, {2513, time}, {2514, 50}, {2516, 1}}).firstEcho;
  };
  // At 120 beats a minute 32 beats last 16 s, and three halvings give 2 s.
  EXPECT_NEAR(firstEcho(120, 1), 2 + 0.1, 1e-9);  // 32 beats, halved until they fit the line
  EXPECT_NEAR(firstEcho(90, 1), 32 / 1.5 / 8 + 0.1, 1e-9);
  // A tempo of 5 isn't used as it is: 32 beats would last 384 s, and halving that gives 3 or 1.5 s
  // but not 2.
  EXPECT_EQ(firstEcho(5, 1), firstEcho(120, 1));
  EXPECT_NEAR(firstEcho(60, 2000), 1.0 / 1024 + 0.1, 1e-9);
}

TEST(FxTail, ReverbsLastLongerThanTheirDecay) {
  EXPECT_EQ(Tail(9, 120, {{2259, 16}}).reverb, 40);
  EXPECT_EQ(Tail(9, 120, {{2259, 16}}).firstEcho, 0.5);
}

TEST(FxTail, FadesAtTheSameFramesInBlocksOfAnySize) {
  constexpr int kFrames = 12 * 48000, kSound = 1000, kStep = 4096;
  constexpr int kPlays = 20000;  // a voice that can't be heard any more
  std::vector<double> sound(kFrames);
  std::fill_n(sound.begin(), kSound, 1e-3);
  const auto gains = [&](int size) {
    FxTail tail;
    std::vector<double> found;
    for (int at = 0; at + size <= kFrames; at += size) {
      // The frames of this block in which the voice still plays: in the large block at 16384 these
      // are 20000 - 16384 = 3616, in later ones 0.
      const int playsUntil = std::clamp(kPlays - at, 0, size);
      tail.Follow(&sound[size_t(at)], &sound[size_t(at)], size, playsUntil, 48000, {});
      for (int i = 0; i < size; ++i) {
        if ((at + i) % kStep == 0) found.push_back(tail.GainAt(i));
      }
    }
    return found;
  };
  const std::vector<double> small = gains(32), large = gains(8192);
  EXPECT_EQ(large.front(), 1);
  EXPECT_EQ(large.back(), 0);
  // The large blocks end earlier, as an incomplete last one isn't played, so their list is the
  // shorter.
  for (size_t i = 0; i < large.size(); ++i) ASSERT_NEAR(small[i], large[i], 1e-3) << i;
}

}  // namespace
}  // namespace zarvine
